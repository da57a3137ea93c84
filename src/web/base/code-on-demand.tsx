import { type ComponentType, type ReactNode, useEffect, useEffectEvent, useState } from "react"
import { CODE_NOT_LOADED, useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { isDesktopApp } from "./client-identity.ts"

/** Offline, what needs code waits for the network instead of failing. The desktop app's code is on the disk. */
export const canFetchCode = (): boolean => navigator.onLine || isDesktopApp()

/**
 * Code that is fetched at its first use. It arrives through state and not through Suspense, which shows a fallback for
 * 300 ms at least and discards the render that suspended, with the requests that it began.
 */
export const codeOnDemand = <Code,>(load: () => Promise<Code>) => {
  let fetched: { readonly code: Code } | null = null
  let loading: Promise<{ readonly code: Code }> | null = null

  const preload = () =>
    (loading ??= load().then(
      (code) => (fetched = { code }),
      (error: unknown) => {
        loading = null
        throw error
      },
    ))

  const fetchCode = () => loading ?? (canFetchCode() ? preload() : Promise.reject(new Error("The network is down")))

  /**
   * Undefined until the code has arrived. After a failure it is fetched again when it is next needed, or when the
   * network is back. A component that is gone by then, or no longer needs the code, doesn't hear of the failure.
   */
  const useCode = (isNeeded: boolean, onFailure: (error: unknown) => void): Code | undefined => {
    const [held, hold] = useState(fetched)
    const fail = useEffectEvent(onFailure)
    const isMissing = isNeeded && held === null
    useEffect(() => {
      if (!isMissing) return
      let isAwaited = true
      const get = () => void fetchCode().then(hold, (error: unknown) => isAwaited && fail(error))
      get()
      window.addEventListener("online", get)
      return () => {
        isAwaited = false
        window.removeEventListener("online", get)
      }
    }, [isMissing])
    return held?.code
  }

  return { preload, useCode }
}

/** In place of `React.lazy`. The fallback stays while the network is down. Any other failure goes to an error boundary. */
export const componentOnDemand = <Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  fallback: ReactNode = null,
) => {
  const { preload, useCode } = codeOnDemand(async () => ({ Component: await load() }))
  function ComponentOnDemand(props: Props) {
    const [failure, setFailure] = useState<{ readonly error: unknown }>()
    const code = useCode(true, (error) => canFetchCode() && setFailure({ error }))
    if (failure) throw failure.error
    return code ? <code.Component {...props} /> : fallback
  }
  return Object.assign(ComponentOnDemand, { preload })
}

/**
 * For a component that the screen can do without: a failure is only logged and doesn't show the error page. While it
 * isn't needed, its code isn't loaded.
 */
export const optionalOnDemand = <Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  isNeeded = () => true,
) => {
  const { useCode } = codeOnDemand(async () => ({ Component: await load() }))
  return function OptionalOnDemand(props: Props) {
    const code = useCode(isNeeded(), (error) => console.error("Loading an optional component failed", error))
    return code && isNeeded() ? <code.Component {...props} /> : null
  }
}

interface DialogProps {
  readonly open: boolean
  readonly onOpenChange: (open: boolean) => void
}

/** A dialog that is fetched when it first opens. If that fails it closes again, with a toast. */
export const dialogOnDemand = <Props extends DialogProps>(load: () => Promise<ComponentType<Props>>) => {
  const { useCode } = codeOnDemand(async () => ({ Dialog: await load() }))
  return function DialogOnDemand(props: Props) {
    const { showToast } = useGlobalToast()
    const code = useCode(props.open, () => {
      showToast(CODE_NOT_LOADED)
      props.onOpenChange(false)
    })
    return code && <code.Dialog {...props} />
  }
}
