import { ApiClient } from "#web/api/client/api-client.ts"
import { DataSourcesGroup } from "#web/api/connectors/data-sources-group.ts"
import { sharedStream, useStream } from "#web/api/hooks/shared-stream.ts"
import { connectionOf } from "#web/api/streams/follow-stream.ts"
import { CHANGES_RETRY } from "#web/api/streams/retry-policy.ts"

const dataSourceEvents = sharedStream(
  {
    connect: connectionOf((onOpen) => ApiClient.stream(DataSourcesGroup, "subscribeDataSourceEvents", { onOpen })),
    retry: CHANGES_RETRY,
  },
  { onDrop: (failure) => void (failure && console.error("Data source SSE stream error", failure)) },
)

/**
 * Calls back whenever one of the user's tool policies changes, in whichever tab or app, and after a reconnect: the stream
 * has no replay.
 */
export const useDataSourceEvents = (callback: () => void, enabled = true): void =>
  useStream(enabled ? dataSourceEvents : null, {
    onEvent: () => callback(),
    onOpen: (isReopen) => void (isReopen && callback()),
  })
