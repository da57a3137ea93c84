import type { Duration, Effect } from "effect"
import { type AsyncResult, Atom, type AtomRegistry } from "effect/reactivity"
import { makeListenerSet } from "#web/base/listener-set.ts"

/** Names the data that a query reads and a write changes. */
export type ReactivityKey =
  | "threads"
  | "thread-pins"
  | "workspaces"
  | "automations"
  | "artifact-library"
  | "meeting-call-preferences"
  | "data-source-connections"
  | "microsoft-calendar-connection"
  | "chat-connection-status"
  | "skills"

export type ReactivityKeys = ReadonlyArray<ReactivityKey> | Readonly<Record<string, ReadonlyArray<ReactivityKey>>>

export const listKeys = (keys: ReactivityKeys = []): ReadonlyArray<ReactivityKey> =>
  [...new Set(Object.values(keys).flat())].toSorted()

const invalidations = makeListenerSet<ReadonlyArray<ReactivityKey>>()

/** Reloads every query under one of these keys. One that no view shows is reloaded for its next reader. */
export const invalidateKeys = (keys: ReactivityKeys): void => invalidations.emit(listKeys(keys))

/** Lets the click that brings the window forward go first: a control that is disabled during a read would miss it. */
export const FOCUS_REREAD_DELAY_MS = 300

export const onReturnToWindow = (work: () => void): (() => void) => {
  let timer: ReturnType<typeof setTimeout> | undefined
  const listener = () => {
    clearTimeout(timer)
    timer = setTimeout(work, FOCUS_REREAD_DELAY_MS)
  }
  window.addEventListener("focus", listener)
  return () => {
    clearTimeout(timer)
    window.removeEventListener("focus", listener)
  }
}

export interface CacheOptions {
  readonly reactivityKeys?: ReactivityKeys | undefined
  /** No event announces what changes elsewhere, so it is read again whenever the user returns to the window. */
  readonly rereadOnFocus?: boolean | undefined
  /** How long the result is cached after its last reader has gone; "Infinity" caches it until the page closes. */
  readonly timeToLive?: Duration.Input | undefined
}

type Work<A, E> = Effect.Effect<A, E, AtomRegistry.AtomRegistry>

/**
 * The shared result of any work with the clients, such as several calls combined. While it is reloading, and after a
 * reload has failed, `AsyncResult.value` still returns the last good value. Work that is given as a function also runs
 * again when an atom that it has read changes.
 */
export const cachedAtom = <A, E>(
  work: Work<A, E> | ((get: Atom.AtomContext) => Work<A, E>),
  { reactivityKeys, rereadOnFocus = false, timeToLive }: CacheOptions = {},
): Atom.Atom<AsyncResult.AsyncResult<A, E>> => {
  const ownKeys = listKeys(reactivityKeys)
  const atom = Atom.make((get) => {
    get.addFinalizer(
      invalidations.add((keys) => {
        if (keys.some((key) => ownKeys.includes(key))) get.refreshSelf()
      }),
    )
    if (rereadOnFocus) get.addFinalizer(onReturnToWindow(() => get.refreshSelf()))
    return typeof work === "function" ? work(get) : work
  })
  return timeToLive === undefined ? atom : Atom.setIdleTTL(atom, timeToLive)
}
