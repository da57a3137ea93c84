import type { PersistedSessionEndEntry } from "../storage/persisted-entries.ts"
import type { DeliveryBufferConfig } from "./delivery-buffer.ts"

export type OutboxConfig = DeliveryBufferConfig<string, PersistedSessionEndEntry>

/** The smallest outbox: its records are ids. */
export const OUTBOX_OF_IDS = {
  toPersisted: (sessionId, userId, retries) => ({ sessionId, ...(userId !== undefined && { userId }), retries }),
  fromPersisted: ({ retries = 0, sessionId, userId }) => ({ event: sessionId, userId, retries }),
  logLabel: "outbox",
  eventLabel: (id) => `id=${id}`,
} satisfies Partial<OutboxConfig>
