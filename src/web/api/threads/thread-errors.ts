import { apiError } from "../common/api-error.ts"

export class ThreadNotFound extends apiError<ThreadNotFound>()("ThreadNotFound", 404) {}

export class MessageNotFound extends apiError<MessageNotFound>()("MessageNotFound", 404) {}

export class EmptyMessageContent extends apiError<EmptyMessageContent>()("EmptyMessageContent", 422) {}

export class MessageContentTooLong extends apiError<MessageContentTooLong>()("MessageContentTooLong", 422) {}

export class MessageOriginRoleMismatch extends apiError<MessageOriginRoleMismatch>()(
  "MessageOriginRoleMismatch",
  422,
) {}

export class ApprovalCheckpointNotFound extends apiError<ApprovalCheckpointNotFound>()(
  "ApprovalCheckpointNotFound",
  404,
) {}

export class ApprovalDecisionUnsupported extends apiError<ApprovalDecisionUnsupported>()(
  "ApprovalDecisionUnsupported",
  400,
) {}
