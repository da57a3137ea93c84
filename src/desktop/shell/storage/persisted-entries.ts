import { Schema } from "effect"
import { ChatNoticeOutcome, ConsentAction, ConsentSource } from "#contract/capture/audit-events.ts"
import { ChatInjectionFailureReason } from "#contract/capture/capture-errors.ts"
import { defaulted, NullableText } from "#contract/common/field-kinds.ts"

/** A meeting whose chat has had the recording notice. Times are epoch milliseconds. */
export const RecordingNoticeEntry = Schema.Struct({
  linkSource: defaulted(Schema.Literals(["zoom", "sdk"]), "sdk"),
  meetingLink: NullableText,
  recallWindowId: NullableText,
  calendarEventId: defaulted(NullableText, null),
  postedAt: Schema.Finite,
  lastSeenAt: Schema.Finite,
})
export type RecordingNoticeEntry = typeof RecordingNoticeEntry.Type

/** The user who was signed in when the entry was created. It is sent only as that user. */
const userId = Schema.optionalKey(Schema.String)
const retries = Schema.optionalKey(Schema.Finite)

export const PersistedConsentAuditEntry = Schema.Struct({
  id: Schema.String,
  userId,
  recordingSessionId: Schema.optionalKey(Schema.String),
  action: ConsentAction,
  source: ConsentSource,
  disclosureTextVersion: Schema.String,
  timestamp: Schema.String,
  retries,
})
export type PersistedConsentAuditEntry = typeof PersistedConsentAuditEntry.Type

export const PersistedChatNoticeAuditEntry = Schema.Struct({
  id: Schema.String,
  userId,
  recordingSessionId: Schema.optionalKey(Schema.String),
  platform: Schema.String,
  outcome: ChatNoticeOutcome,
  failureReason: Schema.NullOr(ChatInjectionFailureReason),
  noticeTextVersion: Schema.String,
  timestamp: Schema.String,
  retries,
})
export type PersistedChatNoticeAuditEntry = typeof PersistedChatNoticeAuditEntry.Type

export const PersistedSessionEndEntry = Schema.Struct({ sessionId: Schema.String, userId, retries })
export type PersistedSessionEndEntry = typeof PersistedSessionEndEntry.Type

/** A call that the user doesn't want to be recorded. Its links have no passcodes. */
export const RefusedCall = Schema.Struct({
  userId: Schema.NullOr(Schema.String),
  links: Schema.Array(Schema.String),
  windowIds: Schema.Array(Schema.String),
  calendarEventId: defaulted(NullableText, null),
  refusedAt: Schema.Finite,
})
export type RefusedCall = typeof RefusedCall.Type

/** The backend session that is being recorded. Found at the next start, it means that the session was never ended. */
export const ActiveSessionMarker = Schema.Struct({ sessionId: Schema.String, userId })
export type ActiveSessionMarker = typeof ActiveSessionMarker.Type
