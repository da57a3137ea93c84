import { Option } from "effect"
import { Atom, type AtomRegistry } from "effect/reactivity"
import { isOutcomeUnknown } from "../client/failures.ts"
import type { Optimistic } from "./optimistic.ts"

export type WriteResult<A> =
  | { readonly ok: true; readonly value: A }
  /** `isAbandoned` means that the user's session ended first, so there is nobody to tell. */
  | { readonly ok: false; readonly error: unknown; readonly isAbandoned: boolean }

export interface WritePlan {
  /** Writes with the same key are sent one after another, in the order of the calls, from all views. */
  readonly key?: string | undefined
  readonly optimistic?: Optimistic | undefined
  /** Reads again what the write changes. Also called when its answer was lost, because it may be saved all the same. */
  readonly reread?: (() => void) | undefined
}

/** The registry is disposed with its user's session, and the queued writes with it. */
const writesAtom = Atom.keepAlive(
  Atom.make((get) => {
    const writes = { hasEnded: false, lastByKey: new Map<string, Promise<unknown>>() }
    get.addFinalizer(() => (writes.hasEnded = true))
    return writes
  }),
)

/** None if the registry is disposed, such as for a timer that fires after the sign-out. */
const writesOf = Option.liftThrowable((registry: AtomRegistry.AtomRegistry) => registry.get(writesAtom))

const ABANDONED = { ok: false, error: new Error("The session has ended"), isAbandoned: true } as const

/**
 * For the `send` of a write. If its answer was lost, `findSaved` looks for the saved value in a fresh read. If it
 * finds none or fails, the write's error is thrown.
 */
export const sendOrFind = async <A>(send: () => Promise<A>, findSaved: () => Promise<A | undefined>): Promise<A> => {
  try {
    return await send()
  } catch (error) {
    const saved = isOutcomeUnknown(error) ? await findSaved().catch(() => undefined) : undefined
    if (saved === undefined) throw error
    return saved
  }
}

/** The same for a write whose answer isn't needed: `isDone` tells from a fresh read that it has succeeded. */
export const sendOrConfirm = async (send: () => Promise<unknown>, isDone: () => Promise<boolean>): Promise<void> => {
  await sendOrFind<unknown>(send, async () => (await isDone()) || undefined)
}

/** `useWrite` without a view, for stores and controllers. Never rejects. */
export const runWrite = <A>(
  registry: AtomRegistry.AtomRegistry,
  send: () => Promise<A>,
  { key, optimistic, reread }: WritePlan = {},
): Promise<WriteResult<A>> => {
  const writes = Option.getOrNull(writesOf(registry))
  if (!writes) return Promise.resolve(ABANDONED)
  const settle = optimistic?.(registry)

  const attempt = async (): Promise<WriteResult<A>> => {
    if (writes.hasEnded) return ABANDONED
    let result: WriteResult<A>
    try {
      result = { ok: true, value: await send() }
    } catch (error) {
      result = { ok: false, error, isAbandoned: false }
    }
    if (writes.hasEnded) return ABANDONED
    const mayBeSaved = result.ok || isOutcomeUnknown(result.error)
    settle?.(result.ok, mayBeSaved)
    if (mayBeSaved) reread?.()
    return result
  }

  if (key === undefined) return attempt()
  const result = (writes.lastByKey.get(key)?.then(attempt) ?? attempt()).finally(() => {
    if (writes.lastByKey.get(key) === result) writes.lastByKey.delete(key)
  })
  writes.lastByKey.set(key, result)
  return result
}
