import { useAtomValue } from "@effect/atom-react"
import { Atom } from "effect/reactivity"

export const AGENDA = "agenda"

/**
 * The artifact that is open beside the conversation, by its id, or `AGENDA`. Set by the thread screen; undefined on
 * others, where nothing opens there.
 */
export const shownBesideAtom = Atom.make<string | null | undefined>(undefined)

/**
 * For a button that opens an artifact or the agenda. The panel comes after the composer and takes no focus, so only the
 * button can tell a screen reader that it has opened.
 */
export const useOpensBeside = (what: string) => {
  const shown = useAtomValue(shownBesideAtom)
  return { "aria-expanded": shown === undefined ? undefined : shown === what, "data-opens-beside": true }
}
