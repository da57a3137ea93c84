import type { ChatNoticeEventPost, ConsentEventPost } from "../../shell/backend/api-bodies.ts"
import type { ApiClient } from "../../shell/backend/api-client.ts"
import { type DeliveryBuffer, makeDeliveryBuffer } from "../../shell/backend/delivery-buffer.ts"
import type { JsonArrayStore } from "../../shell/storage/json-array-store.ts"
import type {
  PersistedChatNoticeAuditEntry,
  PersistedConsentAuditEntry,
} from "../../shell/storage/persisted-entries.ts"
import { type OutboxDeps, stamped, unstamped } from "./outbox-entries.ts"

const DEFAULT_MAX_AUDIT_ENTRIES = 500

interface AuditBufferDeps<Event, Persisted> extends OutboxDeps<Event, Persisted> {
  /** Keeps the audit events that the backend has permanently rejected, since they are still evidence. */
  readonly parkedStore: JsonArrayStore<Persisted>
  readonly maxBufferSize?: number
}

const eventLabel = ({ id }: { readonly id: string }): string => `id=${id}`

export const makeConsentAuditBuffer = ({
  apiClient,
  ...deps
}: AuditBufferDeps<ConsentEventPost, PersistedConsentAuditEntry> & {
  readonly apiClient: Pick<ApiClient, "logConsentEvent">
}): DeliveryBuffer<ConsentEventPost> =>
  makeDeliveryBuffer<ConsentEventPost, PersistedConsentAuditEntry>({
    maxBufferSize: DEFAULT_MAX_AUDIT_ENTRIES,
    ...deps,
    send: (event) => apiClient.logConsentEvent(event),
    toPersisted: stamped,
    fromPersisted: unstamped,
    logLabel: "consent audit",
    eventLabel,
  })

export const makeChatNoticeAuditBuffer = ({
  apiClient,
  ...deps
}: AuditBufferDeps<ChatNoticeEventPost, PersistedChatNoticeAuditEntry> & {
  readonly apiClient: Pick<ApiClient, "logChatNoticeEvent">
}): DeliveryBuffer<ChatNoticeEventPost> =>
  makeDeliveryBuffer<ChatNoticeEventPost, PersistedChatNoticeAuditEntry>({
    maxBufferSize: DEFAULT_MAX_AUDIT_ENTRIES,
    ...deps,
    send: (event) => apiClient.logChatNoticeEvent(event),
    toPersisted: stamped,
    fromPersisted: unstamped,
    logLabel: "chat notice audit",
    eventLabel,
  })
