import type { Read } from "#web/api/hooks/read.ts"
import { type EntryRef, entryRefText } from "#web/api/library/entry-ref.ts"
import { errorTagOf } from "#web/base/error-tag.ts"
import { useArtifactEvents } from "../artifacts/use-artifact-events.ts"

/** "Not found" takes the last value away, since access to it may have been withdrawn. Other failures leave it. */
export const entryReadState = <A>({ data, error }: Read<A>) => {
  const notFound = errorTagOf(error) === "EntryNotFound"
  const value = notFound ? null : (data ?? null)
  return { value, notFound, failed: error !== null && !notFound && value === null }
}

export const useEntryEvents = (refs: ReadonlyArray<EntryRef>, callback: () => void): void =>
  useArtifactEvents((event) => {
    if (!event || refs.some((ref) => entryRefText(ref) === entryRefText(event.entry))) callback()
  }, refs.length > 0)
