import { useMemo } from "react"
import { ReadingSignalClient } from "#web/api/client/public-api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { ArtifactLibraryInvitationGroup } from "#web/api/library/artifact-library-invitation-group.ts"
import { READING_MARKER_BYTES } from "#web/api/library/public-share.ts"

export const READING_SIGNAL_INTERVAL_MS = 20_000

export const newReadingMarker = (): string =>
  btoa(String.fromCharCode(...crypto.getRandomValues(new Uint8Array(READING_MARKER_BYTES))))
    .replaceAll("+", "-")
    .replaceAll("/", "_")
    .replaceAll("=", "")

/** Tells the backend that this page is open. One marker for the whole visit counts as one reader; failures are ignored. */
export const useReadingHeartbeat = (token: string, active: boolean): void => {
  const signal = useMemo(
    () =>
      ReadingSignalClient.query(ArtifactLibraryInvitationGroup, "signalReading", {
        payload: { token, marker: newReadingMarker() },
      }),
    [token],
  )
  useQuery(active ? signal : null, { pollMs: READING_SIGNAL_INTERVAL_MS, retry: null })
}
