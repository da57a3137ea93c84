import type { ArtifactChangedEvent } from "#web/api/artifacts/artifact-events.ts"
import { ArtifactsGroup } from "#web/api/artifacts/artifacts-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { sharedStream, useStream } from "#web/api/hooks/shared-stream.ts"
import { connectionOf } from "#web/api/streams/follow-stream.ts"

export const ARTIFACT_EVENTS_REOPEN_MS = 3000

const artifactEvents = sharedStream(
  {
    connect: connectionOf(() => ApiClient.stream(ArtifactsGroup, "subscribeArtifactEvents")),
    retry: { firstMs: ARTIFACT_EVENTS_REOPEN_MS, maxMs: ARTIFACT_EVENTS_REOPEN_MS },
  },
  { onDrop: (failure) => void (failure && console.error("Artifact SSE stream error", failure)) },
)

/** Calls back whenever an artifact or another entry of the user's library changes, in whichever window. */
export const useArtifactEvents = (callback: (event: ArtifactChangedEvent) => void, enabled = true): void =>
  useStream(enabled ? artifactEvents : null, { onEvent: callback })
