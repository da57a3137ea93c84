import { Schema } from "effect"
import { OrganizationId } from "../common/identifiers.ts"

export const DESKTOP_LOGIN_PROVIDERS = ["google", "microsoft"] as const

export const DesktopLoginProviderSchema = Schema.Literals(DESKTOP_LOGIN_PROVIDERS)
export type DesktopLoginProvider = typeof DesktopLoginProviderSchema.Type

export const SessionStatus = Schema.Literals(["authenticated", "unauthenticated"])
export type SessionStatus = typeof SessionStatus.Type

export const AuthBeginLoginPayload = Schema.Struct({
  provider: DesktopLoginProviderSchema,
  returnTo: Schema.optionalKey(Schema.String),
  connectionScope: Schema.optionalKey(Schema.String),
})
export type AuthBeginLoginPayload = typeof AuthBeginLoginPayload.Type

/** The token comes later, as a push that carries the same id. */
export const AuthTokenRequestPayload = Schema.Struct({ requestId: Schema.String })
export type AuthTokenRequestPayload = typeof AuthTokenRequestPayload.Type

const withToken = { token: Schema.String }
const withoutToken = { status: Schema.Literals(["unauthenticated", "unavailable"]) }

export const AuthTokenBody = Schema.Union([Schema.Struct(withToken), Schema.Struct(withoutToken)])
export type AuthTokenBody = typeof AuthTokenBody.Type

export const AuthTokenReadyPayload = Schema.Union([
  Schema.Struct({ ...withToken, ...AuthTokenRequestPayload.fields }),
  Schema.Struct({ ...withoutToken, ...AuthTokenRequestPayload.fields }),
])
export type AuthTokenReadyPayload = typeof AuthTokenReadyPayload.Type

export const SessionStatusPush = Schema.Struct({
  status: SessionStatus,
  returnTo: Schema.optionalKey(Schema.String),
  calendarRequested: Schema.optionalKey(DesktopLoginProviderSchema),
})
export type SessionStatusPush = typeof SessionStatusPush.Type

export const OrganizationChangedPush = Schema.Struct({
  kind: Schema.Literal("organization_changed"),
  fromOrganizationId: Schema.optionalKey(OrganizationId),
  toOrganizationId: OrganizationId,
  at: Schema.String,
})
export type OrganizationChangedPush = typeof OrganizationChangedPush.Type

export const SessionStateChangedPayload = Schema.Union([SessionStatusPush, OrganizationChangedPush])
export type SessionStateChangedPayload = typeof SessionStateChangedPayload.Type

export const sessionStatePushPayload = Schema.encodeSync(SessionStateChangedPayload)

/**
 * Answers a page that asks, when it starts, whether a user is signed in. All fields but the status are sent only once.
 */
export const SessionStateSnapshotPayload = Schema.Struct({
  ...SessionStatusPush.fields,
  authErrorPath: Schema.optionalKey(Schema.String),
})
export type SessionStateSnapshotPayload = typeof SessionStateSnapshotPayload.Type

export const AuthDiagnosticStage = Schema.Literals([
  "browser_open_failed",
  "callback_received",
  "callback_rejected",
  "exchange_failed",
  "exchange_succeeded",
  "refresh_failed",
  "token_persist_failed",
  "session_restore_failed",
])
export type AuthDiagnosticStage = typeof AuthDiagnosticStage.Type

export const AuthFailureCause = Schema.Literals(["timeout", "network", "http_error", "malformed"])
export type AuthFailureCause = typeof AuthFailureCause.Type

export const AuthDiagnosticPayload = Schema.Struct({
  stage: AuthDiagnosticStage,
  reason: Schema.optionalKey(Schema.String),
  elapsedMs: Schema.optionalKey(Schema.Number),
  cause: Schema.optionalKey(AuthFailureCause),
  errorCode: Schema.optionalKey(Schema.String),
  httpStatus: Schema.optionalKey(Schema.Number),
  provider: Schema.optionalKey(DesktopLoginProviderSchema),
})
export type AuthDiagnosticPayload = typeof AuthDiagnosticPayload.Type
