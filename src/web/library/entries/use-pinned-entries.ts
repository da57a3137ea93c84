import { ApiClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { ArtifactLibraryGroup } from "#web/api/library/artifact-library-group.ts"
import type { PinnedEntry } from "#web/api/library/library-entry.ts"
import { useArtifactEvents } from "../artifacts/use-artifact-events.ts"
import { ARTIFACT_LIBRARY_KEYS } from "./library-keys.ts"

const NO_PINS: ReadonlyArray<PinnedEntry> = []

const pinsQuery = ApiClient.query(ArtifactLibraryGroup, "listPinned", { reactivityKeys: ARTIFACT_LIBRARY_KEYS })

/** Sorted by pinning time, latest first. This module is loaded with every screen, so it imports no components. */
export const usePinnedEntries = () => {
  const { data: pins = NO_PINS, refresh } = useQuery(pinsQuery)
  useArtifactEvents(refresh)
  return { pins }
}
