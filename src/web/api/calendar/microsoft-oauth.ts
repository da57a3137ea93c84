import { Schema } from "effect"
import { nonEmptyTextUpTo, NullableText, nullWhenAbsent, textUpTo } from "#contract/common/field-kinds.ts"
import { OAuthStateText, OriginText } from "../common/oauth.ts"
import { OrgApprovalState } from "../connectors/org-approval.ts"
import { CalendarIntegration } from "./calendar-integration.ts"
import { MicrosoftDenialKind } from "./microsoft-denial.ts"

/** Whether the backend receives the calendar's change notifications. */
export const LiveTracking = Schema.Literals(["active", "failed"])
export type LiveTracking = typeof LiveTracking.Type

export const ConnectAttemptPhase = Schema.Literals([
  "pending",
  "exchanging",
  "connected",
  "failed",
  "denied",
  "superseded",
  "cancelled",
  "expired",
])
export type ConnectAttemptPhase = typeof ConnectAttemptPhase.Type

export const ConnectFailureReason = Schema.Literals([
  "exchange_rejected",
  "provider_unavailable",
  "no_calendar_scope",
  "no_refresh_token",
  "already_connected",
  "not_offered",
  "exchange_failed",
  "cancelled",
])
export type ConnectFailureReason = typeof ConnectFailureReason.Type

export const ConnectAttemptFailure = Schema.Struct({ reason: ConnectFailureReason, message: Schema.String })
export type ConnectAttemptFailure = typeof ConnectAttemptFailure.Type

/** `approvalRequested` means that the user says they have asked an administrator. */
export const ConnectAttemptDenial = Schema.Struct({ kind: MicrosoftDenialKind, approvalRequested: Schema.Boolean })
export type ConnectAttemptDenial = typeof ConnectAttemptDenial.Type

/** One OAuth round trip as the backend tracks it, identified by its OAuth state. */
export const MicrosoftConnectAttempt = Schema.Struct({
  state: Schema.String,
  phase: ConnectAttemptPhase,
  returnPath: Schema.String,
  expiresAt: Schema.String,
  /**
   * The time by which the attempt should leave its phase. Compare it with `serverNow`, because the page's clock may be
   * wrong.
   */
  settlesBy: NullableText,
  serverNow: Schema.String,
  /** Null until the calendar's watch has been set up. */
  watch: Schema.NullOr(LiveTracking),
  failure: Schema.NullOr(ConnectAttemptFailure),
  denial: Schema.NullOr(ConnectAttemptDenial),
})
export type MicrosoftConnectAttempt = typeof MicrosoftConnectAttempt.Type

export const MicrosoftOAuthInitiateInput = Schema.Struct({
  integration: CalendarIntegration,
  origin: OriginText,
  returnPath: Schema.optionalKey(textUpTo(512)),
})
export type MicrosoftOAuthInitiateInput = typeof MicrosoftOAuthInitiateInput.Type

export const MicrosoftOAuthStart = Schema.Struct({ authUrl: Schema.String, attempt: MicrosoftConnectAttempt })
export type MicrosoftOAuthStart = typeof MicrosoftOAuthStart.Type

export const MicrosoftOAuthCompleteInput = Schema.Struct({ code: nonEmptyTextUpTo(2048), state: OAuthStateText })
export type MicrosoftOAuthCompleteInput = typeof MicrosoftOAuthCompleteInput.Type

export const MicrosoftAttemptRef = Schema.Struct({ state: OAuthStateText })
export type MicrosoftAttemptRef = typeof MicrosoftAttemptRef.Type

export const MAX_DENIAL_DESCRIPTION_LENGTH = 1024

export const MicrosoftOAuthDenialInput = Schema.Struct({
  state: OAuthStateText,
  error: nonEmptyTextUpTo(128),
  errorDescription: Schema.optionalKey(Schema.NullOr(textUpTo(MAX_DENIAL_DESCRIPTION_LENGTH))),
})
export type MicrosoftOAuthDenialInput = typeof MicrosoftOAuthDenialInput.Type

export const MicrosoftImportResult = Schema.Struct({ grantedScopes: Schema.Array(Schema.String), watch: LiveTracking })
export type MicrosoftImportResult = typeof MicrosoftImportResult.Type

export const MicrosoftOAuthStatus = Schema.Struct({
  connected: Schema.Boolean,
  grantedScopes: Schema.Array(Schema.String),
  needsReauth: Schema.Boolean,
  accountEmail: NullableText,
  approval: Schema.Struct({ state: OrgApprovalState, requestedAt: NullableText, approvedAt: NullableText }),
  /** The latest attempt. */
  attempt: nullWhenAbsent(MicrosoftConnectAttempt),
})
export type MicrosoftOAuthStatus = typeof MicrosoftOAuthStatus.Type
