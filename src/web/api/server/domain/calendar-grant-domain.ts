import { Schema } from "effect"

/** The identity service didn't return the user record that contains the calendar grant of the sign-in. */
export class UserRecordReadFailed extends Schema.TaggedError<UserRecordReadFailed>()("UserRecordReadFailed", {
  message: Schema.String,
  failure: Schema.Union([
    Schema.Struct({ reason: Schema.Literal("rate_limited"), retryAfterSeconds: Schema.NullOr(Schema.Finite) }),
    Schema.Struct({
      reason: Schema.Literals(["unauthorized", "rejected", "not_found", "unavailable", "not_configured", "malformed"]),
    }),
  ]),
}) {}

export class MicrosoftGrantUnusable extends Schema.TaggedError<MicrosoftGrantUnusable>()("MicrosoftGrantUnusable", {
  message: Schema.String,
  reason: Schema.Literals(["no_calendar_scope", "no_refresh_token"]),
}) {}
