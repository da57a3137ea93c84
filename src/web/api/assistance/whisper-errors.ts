/*
 * Lists the failures of live call suggestions, each with a tag and an HTTP status. They cover
 * sessions, suggestions, feedback and preferences; those of reading and writing preferences have
 * separate tags but the same status, 500.
 */
import { Schema } from "effect"
import { apiError } from "../common/api-error.ts"

/**
 * Declared without `apiError` so that it can carry the session's id beside the message.
 */
export class SessionNotFound extends Schema.TaggedError<SessionNotFound>()(
  "SessionNotFound",
  { sessionId: Schema.String, message: Schema.String },
  { httpApiStatus: 404 },
) {}

export class SuggestionNotFound extends apiError<SuggestionNotFound>()("SuggestionNotFound", 404) {}

export class ActiveSessionExists extends apiError<ActiveSessionExists>()("ActiveSessionExists", 409) {}

export class LiveCallSuggestionSwitchesEmpty extends apiError<LiveCallSuggestionSwitchesEmpty>()(
  "LiveCallSuggestionSwitchesEmpty",
  400,
) {}

export class FeedbackFailed extends apiError<FeedbackFailed>()("FeedbackFailed", 500) {}

export class LiveCallSuggestionPreferencesReadFailed extends apiError<LiveCallSuggestionPreferencesReadFailed>()(
  "LiveCallSuggestionPreferencesReadFailed",
  500,
) {}

export class LiveCallSuggestionPreferencesWriteFailed extends apiError<LiveCallSuggestionPreferencesWriteFailed>()(
  "LiveCallSuggestionPreferencesWriteFailed",
  500,
) {}
