import { Schema } from "effect"
import { apiError } from "../common/api-error.ts"

export class ChatUserNotConnected extends apiError<ChatUserNotConnected>()("ChatUserNotConnected", 404) {}

export class ChatWorkspaceNotInstalled extends apiError<ChatWorkspaceNotInstalled>()(
  "ChatWorkspaceNotInstalled",
  404,
) {}

export class ChatInsufficientPermissions extends Schema.TaggedError<ChatInsufficientPermissions>()(
  "ChatInsufficientPermissions",
  { message: Schema.String, missingScopes: Schema.Array(Schema.String) },
  { httpApiStatus: 403 },
) {}

export class ChatRateLimited extends Schema.TaggedError<ChatRateLimited>()(
  "ChatRateLimited",
  { message: Schema.String, retryAfter: Schema.NullOr(Schema.Date) },
  { httpApiStatus: 429 },
) {}

export class ChatUnavailable extends Schema.TaggedError<ChatUnavailable>()(
  "ChatUnavailable",
  { message: Schema.String, source: Schema.Literals(["transport", "platform"]) },
  { httpApiStatus: 503 },
) {}

export class ChatConnectionFailed extends apiError<ChatConnectionFailed>()("ChatConnectionFailed", 502) {}

export class ChatInvalidOAuthState extends apiError<ChatInvalidOAuthState>()("ChatInvalidOAuthState", 400) {}

export class ChatIdentityConflict extends apiError<ChatIdentityConflict>()("ChatIdentityConflict", 409) {}

export class ChatDeliveryFailed extends apiError<ChatDeliveryFailed>()("ChatDeliveryFailed", 502) {}

export class InvalidDeliverySettings extends apiError<InvalidDeliverySettings>()("InvalidDeliverySettings", 400) {}

export class InvalidDestination extends apiError<InvalidDestination>()("InvalidDestination", 400) {}

export class InvalidReturnPath extends apiError<InvalidReturnPath>()("InvalidReturnPath", 400) {}

export class InviteFailed extends apiError<InviteFailed>()("InviteFailed", 422) {}
