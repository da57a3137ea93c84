import type { ApiClient } from "../../shell/backend/api-client.ts"
import { type DeliveryBuffer, makeDeliveryBuffer } from "../../shell/backend/delivery-buffer.ts"
import type { PersistedSessionEndEntry } from "../../shell/storage/persisted-entries.ts"
import { type OutboxDeps, stamped, unstamped } from "./outbox-entries.ts"

/** Queues the ids of backend sessions to end. A request that the backend permanently rejects is dropped. */
export const makeSessionEndBuffer = ({
  apiClient,
  ...deps
}: OutboxDeps<string, PersistedSessionEndEntry> & {
  readonly apiClient: Pick<ApiClient, "endDesktopSession">
}): DeliveryBuffer<string> =>
  makeDeliveryBuffer<string, PersistedSessionEndEntry>({
    ...deps,
    send: (sessionId) => apiClient.endDesktopSession(sessionId),
    toPersisted: (sessionId, userId, retries) => stamped({ sessionId }, userId, retries),
    fromPersisted: (entry) => ({ ...unstamped(entry), event: entry.sessionId }),
    dedupeKey: (sessionId) => sessionId,
    logLabel: "session end",
    eventLabel: (sessionId) => `sessionId=${sessionId}`,
  })
