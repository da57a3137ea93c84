import { ApiClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { ArtifactLibraryGroup } from "#web/api/library/artifact-library-group.ts"
import type { AttachedEntry } from "#web/api/library/library-entry.ts"
import { useArtifactEvents } from "../artifacts/use-artifact-events.ts"
import { useEntryEvents } from "./entry-read.ts"
import { ARTIFACT_LIBRARY_KEYS } from "./library-keys.ts"

const NO_ENTRIES: ReadonlyArray<AttachedEntry> = []

const attachedQuery = (threadId: string) =>
  ApiClient.query(ArtifactLibraryGroup, "listAttachedEntries", {
    path: { threadId },
    reactivityKeys: ARTIFACT_LIBRARY_KEYS,
  })

/** The entries that were brought into a thread from the library. */
export const useAttachedEntries = (threadId: string) => {
  const read = useQuery(threadId ? attachedQuery(threadId) : null)
  const { data: entries = NO_ENTRIES, isLoading, refresh } = read
  // A removed one has no ref, so any entry's event may mean that the user can open it again.
  const hasRemoved = entries.some(({ state }) => state === "removed")
  useArtifactEvents(refresh, hasRemoved)
  useEntryEvents(hasRemoved ? [] : entries.flatMap((each) => (each.state === "open" ? each.entry.ref : [])), refresh)
  return { entries, loading: isLoading }
}
