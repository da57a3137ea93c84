import { ApiClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { ArtifactLibraryGroup } from "#web/api/library/artifact-library-group.ts"
import type { LinkActivity } from "#web/api/library/entry-access.ts"
import type { EntryRef } from "#web/api/library/entry-ref.ts"
import { webUrl } from "#web/base/page-origin.ts"

export const LINK_ACTIVITY_POLL_MS = 15_000

export const useEntryShareLink = (ref: EntryRef) => {
  const { data, error, refresh } = useQuery(
    ApiClient.query(ArtifactLibraryGroup, "getEntryShareLink", { path: { ref }, timeToLive: "Infinity" }),
  )
  return {
    url: data ? new URL(data.url, webUrl("/")).href : null,
    failed: error !== null && data === undefined,
    retry: refresh,
  }
}

/** Null also after a failed refresh: an old count of readers would be wrong. */
export const useShareLinkActivity = (ref: EntryRef | null): LinkActivity | null => {
  const query = ref && ApiClient.query(ArtifactLibraryGroup, "getLinkActivity", { path: { ref } })
  const { data, error } = useQuery(query, { pollMs: LINK_ACTIVITY_POLL_MS })
  return error === null ? (data ?? null) : null
}
