import { Schema } from "effect"

export const SessionStatus = Schema.Literals(["authenticated", "unauthenticated"])

export const DesktopLoginProvider = Schema.Literals(["google", "microsoft"])

/** The answer to a page that asks, when it starts, whether somebody is signed in. */
export const SessionStateSnapshotPayload = Schema.Struct({
  status: SessionStatus,
  returnTo: Schema.optionalKey(Schema.String),
  calendarRequested: Schema.optionalKey(DesktopLoginProvider),
  authErrorPath: Schema.optionalKey(Schema.String),
})
export type SessionStateSnapshotPayload = typeof SessionStateSnapshotPayload.Type
