import { useAtom } from "@effect/atom-react"
import { Atom } from "effect/reactivity"
import { useCallback } from "react"
import { persistedAtom, StoredBoolean, StoredNumber } from "../storage/persisted-atom.ts"

const booleanAtom = Atom.family((key: string) =>
  persistedAtom({ key, schema: StoredBoolean, defaultValue: null, owner: "usePersistedBoolean" }),
)

const numberAtom = Atom.family((key: string) =>
  persistedAtom({ key, schema: StoredNumber, defaultValue: null, owner: "usePersistedNumber" }),
)

export interface PersistedBoolean {
  readonly value: boolean
  readonly toggle: () => void
}

export const usePersistedBoolean = (
  storageKey: string,
  { defaultValue, onToggle }: { readonly defaultValue: boolean; readonly onToggle?: (value: boolean) => void },
): PersistedBoolean => {
  const [value, set] = useAtom(booleanAtom(storageKey))
  const toggle = useCallback(() => {
    let next = defaultValue
    // Based on the atom's current value, so that two toggles before the next render flip twice.
    set((held) => (next = !(held ?? defaultValue)))
    onToggle?.(next)
  }, [set, defaultValue, onToggle])
  return { value: value ?? defaultValue, toggle }
}

export const usePersistedNumber = <Default extends number | null>(
  storageKey: string,
  { defaultValue }: { readonly defaultValue: Default },
): { readonly value: number | Default; readonly set: (value: number) => void } => {
  const [value, set] = useAtom(numberAtom(storageKey))
  return { value: value ?? defaultValue, set }
}
