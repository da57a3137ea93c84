import type { ArtifactChangedEvent } from "#web/api/artifacts/artifact-events.ts"
import { ArtifactsGroup } from "#web/api/artifacts/artifacts-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { sharedStream, useStream } from "#web/api/hooks/shared-stream.ts"
import { connectionOf } from "#web/api/streams/follow-stream.ts"
import { CHANGES_RETRY } from "#web/api/streams/retry-policy.ts"

const artifactEvents = sharedStream(
  {
    connect: connectionOf((onOpen) => ApiClient.stream(ArtifactsGroup, "subscribeArtifactEvents", { onOpen })),
    retry: CHANGES_RETRY,
  },
  { onDrop: (failure) => void (failure && console.error("Artifact SSE stream error", failure)) },
)

/**
 * Calls back whenever an artifact or another entry of the user's library changes, in whichever window. The event is null
 * after a reconnect: the stream has no replay, so any entry may have changed.
 */
export const useArtifactEvents = (callback: (event: ArtifactChangedEvent | null) => void, enabled = true): void =>
  useStream(enabled ? artifactEvents : null, {
    onEvent: callback,
    onOpen: (isReopen) => void (isReopen && callback(null)),
  })
