import { ApiClient } from "#web/api/client/api-client.ts"
import { ContextGroup } from "#web/api/context/context-group.ts"
import { sharedStream, useStream } from "#web/api/hooks/shared-stream.ts"
import { connectionOf } from "#web/api/streams/follow-stream.ts"
import { CHANGES_RETRY } from "#web/api/streams/retry-policy.ts"

const contextEvents = sharedStream(
  {
    connect: connectionOf((onOpen) => ApiClient.stream(ContextGroup, "subscribeContextEvents", { onOpen })),
    retry: CHANGES_RETRY,
  },
  { onDrop: (failure) => void (failure && console.error("Context SSE stream error", failure)) },
)

/** Calls back when the workspace's context changes, and after a reconnect: the stream has no replay. */
export const useContextEvents = (workspaceId: string | null, callback: () => void): void =>
  useStream(workspaceId === null ? null : contextEvents, {
    onEvent: (event) => void (event.workspaceId === workspaceId && callback()),
    onOpen: (isReopen) => void (isReopen && callback()),
  })
