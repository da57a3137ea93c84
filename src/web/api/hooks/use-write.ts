import { RegistryContext } from "@effect/atom-react"
import { use, useCallback, useLayoutEffect, useMemo, useRef, useState } from "react"
import { GlobalToastContext, type ToastRequest } from "#design-system/toasts/use-global-toast.ts"
import type { Optimistic } from "./optimistic.ts"
import { runWrite, type WriteResult } from "./write.ts"

export interface WriteOptions<Input, A> {
  /** The error toast, or just its title. Without one, or with null, the screen shows `error` itself. */
  readonly failureToast?: string | ((error: unknown, input: Input) => string | ToastRequest | null)
  /** Writes with the same key are sent one after another, in click order, from all views. */
  readonly key?: string | ((input: Input) => string)
  /** Shown at once and rolled back on failure: `optimisticValue` or `optimisticChange`. */
  readonly optimistic?: (input: Input) => Optimistic
  /** Reads again what the write changes, if `optimistic` doesn't. Also called when its answer was lost. */
  readonly reread?: () => void
  /** Also called when the view has been unmounted meanwhile. */
  readonly onSuccess?: (value: A, input: Input) => void
}

export interface Write<Input, A> {
  /** Never rejects, and keeps its identity between renders. Unmounting doesn't abort the request. */
  readonly run: (input: Input) => Promise<WriteResult<A>>
  readonly isPending: boolean
  /** The inputs of this view's writes that are running or queued: for a spinner on one row. */
  readonly pending: ReadonlyArray<Input>
  /** Why the latest write failed; null again once the next one starts. */
  readonly error: unknown
  readonly clearError: () => void
}

/** The one way to write. `send` is an `ApiClient.mutation`, or any async function that rejects on failure. */
export const useWrite = <Input = void, A = unknown>(
  send: (input: Input) => Promise<A>,
  options: WriteOptions<Input, A> = {},
): Write<Input, A> => {
  const registry = use(RegistryContext)
  const toasts = use(GlobalToastContext)
  const [calls, setCalls] = useState<ReadonlyArray<{ readonly input: Input }>>([])
  const [error, setError] = useState<unknown>(null)
  const latestCall = useRef<object>(null)
  const current = useRef({ send, options })
  useLayoutEffect(() => {
    current.current = { send, options }
  })

  const run = useCallback(
    async (input: Input): Promise<WriteResult<A>> => {
      const { send, options } = current.current
      const { failureToast, key, onSuccess, optimistic, reread } = options
      const call = { input }
      latestCall.current = call
      setCalls((held) => [...held, call])
      setError(null)

      const plan = { key: typeof key === "function" ? key(input) : key, optimistic: optimistic?.(input), reread }
      const result = await runWrite(registry, () => send(input), plan)
      setCalls((held) => held.filter((other) => other !== call))
      if (result.ok) {
        onSuccess?.(result.value, input)
      } else if (!result.isAbandoned) {
        if (latestCall.current === call) setError(result.error)
        const toast = typeof failureToast === "function" ? failureToast(result.error, input) : failureToast
        if (toast) toasts?.showToast({ variant: "error", ...(typeof toast === "string" ? { title: toast } : toast) })
      }
      return result
    },
    [registry, toasts],
  )

  const pending = useMemo(() => calls.map(({ input }) => input), [calls])
  const clearError = useCallback(() => setError(null), [])
  return { run, isPending: calls.length > 0, pending, error, clearError }
}
