import { Schema } from "effect"
import { defaulted } from "#contract/common/field-kinds.ts"
import { apiError } from "../common/api-error.ts"

export class NotConnected extends apiError<NotConnected>()("NotConnected", 404) {}

export class InsufficientScopes extends Schema.TaggedError<InsufficientScopes>()(
  "InsufficientScopes",
  { message: Schema.String, grantedScopes: Schema.Array(Schema.String), requiredScopes: Schema.Array(Schema.String) },
  { httpApiStatus: 403 },
) {}

export class DisconnectFailed extends apiError<DisconnectFailed>()("DisconnectFailed", 500) {}

export class ConnectionFailed extends Schema.TaggedError<ConnectionFailed>()(
  "ConnectionFailed",
  { message: Schema.String, grantRejected: defaulted(Schema.Boolean, false) },
  { httpApiStatus: 502 },
) {}

/**
 * The calendar is connected, but the backend couldn't subscribe to its changes. This is a failure, although its status
 * is a 2xx.
 */
export class WatchSetupFailed extends Schema.TaggedError<WatchSetupFailed>()(
  "WatchSetupFailed",
  { message: Schema.String, grantedScopes: Schema.Array(Schema.String) },
  { httpApiStatus: 207 },
) {}
