import { Option, Schema } from "effect"
import { type EntryRef, EntryRefString, entryRefText } from "./entry-ref.ts"

/** Encodes a reference as a key: equal references have equal keys. */
export const encodeLibraryEntryRef: (ref: EntryRef) => string = entryRefText

const decode = Schema.decodeUnknownOption(EntryRefString)

export const parseLibraryEntryRef = (text: string): EntryRef | null => Option.getOrNull(decode(text))

export const sameLibraryEntry = (a: EntryRef, b: EntryRef): boolean => entryRefText(a) === entryRefText(b)

/**
 * Calls the factory once per entry and caches the result until the page closes, because the atoms of an entry's queries
 * must keep their identity.
 */
export const memoByLibraryEntryRef = <A>(factory: (ref: EntryRef) => A): ((ref: EntryRef) => A) => {
  const made = new Map<string, { readonly result: A }>()
  return (ref) => {
    const key = entryRefText(ref)
    const entry = made.get(key) ?? { result: factory(ref) }
    made.set(key, entry)
    return entry.result
  }
}
