import { ApiClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { ArtifactLibraryGroup } from "#web/api/library/artifact-library-group.ts"
import type { AttachedEntry } from "#web/api/library/library-entry.ts"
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
  const { data: entries = NO_ENTRIES, isLoading, refresh } = useQuery(threadId ? attachedQuery(threadId) : null)
  useEntryEvents(
    entries.flatMap((attached) => (attached.state === "open" ? attached.entry.ref : [])),
    refresh,
  )
  return { entries, loading: isLoading }
}
