/*
 * Reads a library entry and its body as two queries and folds them into one result. Entry events
 * and `retry` refresh both reads together, so the name and the body don't drift apart.
 */
import { useMemo } from "react"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { ArtifactLibraryGroup } from "#web/api/library/artifact-library-group.ts"
import type { EntryRef } from "#web/api/library/entry-ref.ts"
import { knownSourceTypeOrNull } from "#web/base/source-types.ts"
import { entryReadState, useEntryEvents } from "./entry-read.ts"
import { ARTIFACT_LIBRARY_KEYS } from "./library-keys.ts"

const optionsFor = (ref: EntryRef) => ({ path: { ref }, reactivityKeys: ARTIFACT_LIBRARY_KEYS })

/** An entry with its body, kept current. An agenda has no body: see `useLibraryAgenda`. */
export const useLibraryEntry = (ref: EntryRef | null) => {
  const entryRead = useQuery(ref && ApiClient.query(ArtifactLibraryGroup, "getEntry", optionsFor(ref)))
  // An agenda gets null in place of a query, as does a missing ref.
  const bodyRead = useQuery(
    ref && ref.type !== "agenda" ? ApiClient.query(ArtifactLibraryGroup, "getEntryBody", optionsFor(ref)) : null,
  )
  const retry = (): void => {
    entryRead.refresh()
    bodyRead.refresh()
  }
  useEntryEvents(ref ? [ref] : [], retry)

  const [entry, body] = [entryReadState(entryRead), entryReadState(bodyRead)]
  const sourceType = body.value?.sourceType
  // Undefined means that no body has arrived. Counting that as unknown would report a document as
  // not found while it loads, and an agenda for good.
  const isUnknown = useMemo(() => sourceType !== undefined && knownSourceTypeOrNull(sourceType) === null, [sourceType])
  return {
    entry: entry.value,
    body: isUnknown ? null : body.value,
    notFound: entry.notFound || body.notFound || isUnknown,
    entryFailed: entry.failed,
    bodyFailed: body.failed,
    retry,
  }
}
