import { useEffect, useEffectEvent } from "react"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { ArtifactLibraryGroup } from "#web/api/library/artifact-library-group.ts"
import type { RosterMember } from "#web/api/library/entry-access.ts"
import { useDebouncedValue } from "#web/base/use-debounced-value.ts"

export const ROSTER_SEARCH_DEBOUNCE_MS = 300

export const rosterQuery = (prefix: string) =>
  ApiClient.query(ArtifactLibraryGroup, "searchRoster", { urlParams: { prefix }, timeToLive: "Infinity" })

/** Clearing the text empties the matches at once, without the debounce. */
export const useRosterSearch = (text: string): ReadonlyArray<RosterMember> => {
  const trimmed = text.trim()
  const prefix = useDebouncedValue(trimmed, ROSTER_SEARCH_DEBOUNCE_MS)
  const query = trimmed === "" || prefix === "" ? null : rosterQuery(prefix)
  const { data, error, refresh } = useQuery(query)

  // Failures are cached too, and would leave this search empty until the page is reloaded.
  const retryCachedFailure = useEffectEvent(() => error !== null && refresh())
  useEffect(() => {
    if (query) retryCachedFailure()
  }, [query])

  return data ?? []
}
