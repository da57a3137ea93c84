import { Option, Schema } from "effect"
import { type EntryRef, EntryRefString, entryRefText } from "./entry-ref.ts"

/** A reference as a key: equal references give equal texts. */
export const encodeLibraryEntryRef: (ref: EntryRef) => string = entryRefText

const decode = Schema.decodeUnknownOption(EntryRefString)

export const parseLibraryEntryRef = (text: string): EntryRef | null => Option.getOrNull(decode(text))

export const sameLibraryEntry = (a: EntryRef, b: EntryRef): boolean => entryRefText(a) === entryRefText(b)

/** Makes one result for each entry and keeps it for the page's life, as the handles of an entry's queries need. */
export const memoByLibraryEntryRef = <A>(factory: (ref: EntryRef) => A): ((ref: EntryRef) => A) => {
  const made = new Map<string, { readonly result: A }>()
  return (ref) => {
    const key = entryRefText(ref)
    const entry = made.get(key) ?? { result: factory(ref) }
    made.set(key, entry)
    return entry.result
  }
}
