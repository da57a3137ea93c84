import { Schema } from "effect"
import { defaulted } from "#contract/common/field-kinds.ts"
import { apiError } from "../common/api-error.ts"

export class MicrosoftNotConnected extends apiError<MicrosoftNotConnected>()("MicrosoftNotConnected", 404) {}

export class MicrosoftInsufficientScopes extends Schema.TaggedError<MicrosoftInsufficientScopes>()(
  "MicrosoftInsufficientScopes",
  { message: Schema.String, grantedScopes: Schema.Array(Schema.String), requiredScopes: Schema.Array(Schema.String) },
  { httpApiStatus: 403 },
) {}

export class MicrosoftDisconnectFailed extends apiError<MicrosoftDisconnectFailed>()(
  "MicrosoftDisconnectFailed",
  500,
) {}

export class MicrosoftConnectionFailed extends Schema.TaggedError<MicrosoftConnectionFailed>()(
  "MicrosoftConnectionFailed",
  { message: Schema.String, grantRejected: defaulted(Schema.Boolean, false) },
  { httpApiStatus: 502 },
) {}

export class MicrosoftApprovalAttemptNotFound extends apiError<MicrosoftApprovalAttemptNotFound>()(
  "MicrosoftApprovalAttemptNotFound",
  409,
) {}

/** Outlook Calendar isn't available to this user. */
export class MicrosoftConnectionNotOffered extends apiError<MicrosoftConnectionNotOffered>()(
  "MicrosoftConnectionNotOffered",
  403,
) {}

export class MicrosoftConnectAttemptNotFound extends apiError<MicrosoftConnectAttemptNotFound>()(
  "MicrosoftConnectAttemptNotFound",
  409,
) {}

export class MicrosoftConnectInProgress extends apiError<MicrosoftConnectInProgress>()(
  "MicrosoftConnectInProgress",
  409,
) {}

export class MicrosoftConnectRateLimited extends apiError<MicrosoftConnectRateLimited>()(
  "MicrosoftConnectRateLimited",
  429,
) {}

export class MicrosoftConnectAttemptUnavailable extends apiError<MicrosoftConnectAttemptUnavailable>()(
  "MicrosoftConnectAttemptUnavailable",
  503,
) {}
