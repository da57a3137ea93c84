import { Schema } from "effect"
import { apiError } from "../common/api-error.ts"

export class SessionNotFound extends apiError<SessionNotFound>()("SessionNotFound", 404) {}

export class InvalidMeetingLink extends apiError<InvalidMeetingLink>()("InvalidMeetingLink", 400) {}

export class AutoJoinBadRequest extends apiError<AutoJoinBadRequest>()("AutoJoinBadRequest", 400) {}

export class CallJoinFailed extends apiError<CallJoinFailed>()("CallJoinFailed", 502) {}

export class CallLeaveFailed extends apiError<CallLeaveFailed>()("CallLeaveFailed", 502) {}

/** An expected response: the call has no transcript yet. */
export class TranscriptNotReady extends apiError<TranscriptNotReady>()("TranscriptNotReady", 425) {}

export class BotCancellationFailed extends Schema.TaggedError<BotCancellationFailed>()(
  "BotCancellationFailed",
  { reason: Schema.String, failedBotIds: Schema.Array(Schema.String) },
  { httpApiStatus: 502 },
) {}
