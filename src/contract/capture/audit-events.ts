import { Schema } from "effect"
import { ChatInjectionFailureReason } from "./capture-errors.ts"
import { nonEmptyTextUpTo, UuidText } from "../common/field-kinds.ts"

export const ConsentAction = Schema.Literals(["granted", "revoked"])
export type ConsentAction = typeof ConsentAction.Type

export const ConsentSource = Schema.Literals([
  "consent_toast",
  "auto",
  "manual_start",
  "manual_stop",
  "meeting_ended",
  "session_create_failed",
  "unexpected_capture_stopped",
  "suspend",
  "session_not_active",
  "permission_revoked",
])
export type ConsentSource = typeof ConsentSource.Type

export const CONSENT_REVOKE_ONLY_SOURCES: ReadonlyArray<ConsentSource> = [
  "session_create_failed",
  "unexpected_capture_stopped",
  "suspend",
  "session_not_active",
]

export const ConsentAuditEvent = Schema.Struct({
  id: UuidText,
  /** Null in a grant, which is recorded before the backend has a session. */
  recordingSessionId: Schema.NullOr(UuidText),
  action: ConsentAction,
  source: ConsentSource,
  disclosureTextVersion: nonEmptyTextUpTo(64),
  timestamp: Schema.Date,
})
export type ConsentAuditEvent = typeof ConsentAuditEvent.Type

/** A rule of the backend for consent events, which the schema above doesn't check. */
export const consentSourcePairsWithAction = Schema.makeFilter<Pick<ConsentAuditEvent, "action" | "source">>(
  ({ action, source }) =>
    action === "revoked" ||
    !CONSENT_REVOKE_ONLY_SOURCES.includes(source) ||
    'a revoke-only source must pair with action "revoked"',
)

/** "delivered_unverified": the notice was typed, but nothing confirmed that it arrived. */
export const ChatNoticeOutcome = Schema.Literals(["delivered_verified", "delivered_unverified", "failed"])
export type ChatNoticeOutcome = typeof ChatNoticeOutcome.Type

export const ChatNoticeAuditEvent = Schema.Struct({
  id: UuidText,
  recordingSessionId: Schema.NullOr(UuidText),
  platform: nonEmptyTextUpTo(64),
  outcome: ChatNoticeOutcome,
  failureReason: Schema.NullOr(ChatInjectionFailureReason),
  noticeTextVersion: nonEmptyTextUpTo(64),
  timestamp: Schema.Date,
})
export type ChatNoticeAuditEvent = typeof ChatNoticeAuditEvent.Type

/** A rule of the backend for chat-notice events, which the schema above doesn't check. */
export const failureReasonPairsWithOutcome = Schema.makeFilter<Pick<ChatNoticeAuditEvent, "failureReason" | "outcome">>(
  ({ failureReason, outcome }) =>
    (outcome === "failed") === (failureReason !== null) ||
    'failureReason must be non-null if and only if outcome is "failed"',
)
