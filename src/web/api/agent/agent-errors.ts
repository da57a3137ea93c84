import { Schema } from "effect"
import { apiError } from "../common/api-error.ts"

export class AIProviderUnavailable extends Schema.TaggedError<AIProviderUnavailable>()(
  "AIProviderUnavailable",
  { message: Schema.String, reason: Schema.optionalKey(Schema.Literal("contention")) },
  { httpApiStatus: 503 },
) {}

export class AIProviderRejected extends apiError<AIProviderRejected>()("AIProviderRejected", 502) {}

export class ContextTooLarge extends apiError<ContextTooLarge>()("ContextTooLarge", 422) {}

export class StreamChunkError extends apiError<StreamChunkError>()("StreamChunkError", 500) {}
