import { useCallback, useLayoutEffect, useMemo, useRef, useState } from "react"

/** How one kind of value is kept as text. `parse` gives undefined for a text that isn't one. */
interface StoredKind<A> {
  /** Names the hook in warnings. */
  readonly owner: string
  readonly parse: (stored: string) => A | undefined
}

const BOOLEAN: StoredKind<boolean> = {
  owner: "usePersistedBoolean",
  parse: (stored) => (stored === "true" ? true : stored === "false" ? false : undefined),
}

export const parseStoredNumber = (stored: string): number | undefined =>
  stored !== "" && Number.isFinite(Number(stored)) ? Number(stored) : undefined

const NUMBER: StoredKind<number> = { owner: "usePersistedNumber", parse: parseStoredNumber }

const read = <A>({ owner, parse }: StoredKind<A>, storageKey: string): A | undefined => {
  try {
    return parse(window.localStorage.getItem(storageKey) ?? "")
  } catch (error) {
    console.warn(`${owner}: localStorage read failed; using default`, { storageKey, error })
    return undefined
  }
}

const write = <A>({ owner }: StoredKind<A>, storageKey: string, value: A): void => {
  try {
    window.localStorage.setItem(storageKey, String(value))
  } catch (error) {
    console.warn(`${owner}: localStorage write failed; value kept in memory only`, { storageKey, error })
  }
}

/** The value under a key, or undefined while there is none. A new key is read in the render that brings it. */
const usePersistedValue = <A>(kind: StoredKind<A>, storageKey: string) => {
  const stored = useMemo(() => ({ value: read(kind, storageKey) }), [kind, storageKey])
  const [changed, setChanged] = useState<{ readonly over: typeof stored; readonly value: A }>()
  const set = useCallback(
    (value: A) => {
      write(kind, storageKey, value)
      setChanged({ over: stored, value })
    },
    [kind, storageKey, stored],
  )
  return [changed?.over === stored ? changed.value : stored.value, set] as const
}

export interface PersistedBoolean {
  readonly value: boolean
  readonly toggle: () => void
}

export const usePersistedBoolean = (
  storageKey: string,
  { defaultValue, onToggle }: { readonly defaultValue: boolean; readonly onToggle?: (value: boolean) => void },
): PersistedBoolean => {
  const [value = defaultValue, set] = usePersistedValue(BOOLEAN, storageKey)
  // Ahead of the state, so that two toggles before the next render flip twice.
  const latest = useRef(value)
  useLayoutEffect(() => {
    latest.current = value
  }, [value])

  const toggle = useCallback(() => {
    latest.current = !latest.current
    set(latest.current)
    onToggle?.(latest.current)
  }, [set, onToggle])
  return { value, toggle }
}

export const usePersistedNumber = <Default extends number | null>(
  storageKey: string,
  { defaultValue }: { readonly defaultValue: Default },
): { readonly value: number | Default; readonly set: (value: number) => void } => {
  const [value, set] = usePersistedValue(NUMBER, storageKey)
  return { value: value ?? defaultValue, set }
}
