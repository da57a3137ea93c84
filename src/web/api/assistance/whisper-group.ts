/*
 * Declares the HTTP contract for live call suggestions. A client starts a session, follows its
 * events, dismisses suggestions and gives or clears feedback, then ends the session; all but the
 * start name the session in the path. The preferences stand apart from any session and have a path
 * of their own. Suggestions can be read as a list or received as events, and the event form adds
 * the bot session's id.
 */
import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { UuidText } from "#contract/common/field-kinds.ts"
import { created, EmptyOk } from "../common/answers.ts"
import { Authorization } from "../common/authorization.ts"
import { envelopedEventStream, sseEnvelope } from "../streams/event-stream.ts"
import { ThreadNotFound } from "../threads/thread-errors.ts"
import {
  ActiveSessionExists,
  FeedbackFailed,
  LiveCallSuggestionPreferencesReadFailed,
  LiveCallSuggestionPreferencesWriteFailed,
  LiveCallSuggestionSwitchesEmpty,
  SessionNotFound,
  SuggestionNotFound,
} from "./whisper-errors.ts"
import { DetectionEvent, FeedbackClearedEvent, SuggestionEvent } from "./whisper-events.ts"
import {
  FeedbackEntityType,
  LiveCallSuggestionPreferences,
  LiveCallSuggestionSwitches,
  StartWhisperSessionRequest,
  WhisperFeedbackRequest,
  WhisperFeedbackWire,
  WhisperSessionWire,
  WhisperSuggestionWire,
} from "./whisper.ts"

/** The bot session or desktop recording that the suggestions belong to. */
const params = { id: UuidText }
/**
 * Spread into the endpoints that need nothing but the session's id and can fail only by not
 * finding it. Spreading doesn't merge, so an endpoint with more parameters or errors has to write
 * out its full `params` or `error`, as dismissing a suggestion does.
 */
const inSession = { params, error: SessionNotFound }
/**
 * Giving and clearing feedback fail in the same ways, so both use this list.
 */
const feedbackErrors = [SessionNotFound, FeedbackFailed] as const
/**
 * One path serves three methods. GET reads the preferences, PUT takes a complete set, and PATCH
 * takes just the switches. All three answer with the complete preferences, so a client can replace
 * its copy after a change. PATCH alone declares `LiveCallSuggestionSwitchesEmpty`.
 */
const PREFERENCES = "/whisper/preferences/live-call-suggestions"

/**
 * The event's name decides which schema reads its data, so a name and its schema have to change
 * together. Feedback that is given and feedback that is cleared arrive under different names: the
 * first carries the same shape that submitting feedback returns, the second just identifies the
 * entity.
 */
const events = envelopedEventStream(
  sseEnvelope("suggestion", SuggestionEvent),
  sseEnvelope("detection", DetectionEvent),
  sseEnvelope("feedback", WhisperFeedbackWire),
  sseEnvelope("feedback_cleared", FeedbackClearedEvent),
)

/** Live call suggestions: the backend detects questions and objections, and suggests answers. */
export class WhisperGroup extends HttpApiGroup.make("whisper")
  .add(
    HttpApiEndpoint.post("startWhisperSession", "/whisper/sessions", {
      payload: StartWhisperSessionRequest,
      success: created(WhisperSessionWire),
      error: [ActiveSessionExists, ThreadNotFound, SessionNotFound],
    }),
    HttpApiEndpoint.delete("endWhisperSession", "/whisper/sessions/:id", { ...inSession, success: WhisperSessionWire }),
    HttpApiEndpoint.get("getWhisperSession", "/whisper/sessions/:id", { ...inSession, success: WhisperSessionWire }),
    HttpApiEndpoint.get("getWhisperSuggestions", "/whisper/sessions/:id/suggestions", {
      ...inSession,
      success: Schema.Array(WhisperSuggestionWire),
    }),
    HttpApiEndpoint.post("dismissWhisperSuggestion", "/whisper/sessions/:id/suggestions/:suggestionId/dismiss", {
      params: { ...params, suggestionId: UuidText },
      success: WhisperSuggestionWire,
      error: [SessionNotFound, SuggestionNotFound],
    }),
    HttpApiEndpoint.get("subscribeWhisperEvents", "/whisper/sessions/:id/events", { ...inSession, success: events }),
    HttpApiEndpoint.post("submitWhisperFeedback", "/whisper/sessions/:id/feedback", {
      params,
      payload: WhisperFeedbackRequest,
      success: created(WhisperFeedbackWire),
      error: feedbackErrors,
    }),
    HttpApiEndpoint.delete("clearWhisperFeedback", "/whisper/sessions/:id/feedback/:entityType/:entityId", {
      params: { ...params, entityType: FeedbackEntityType, entityId: UuidText },
      success: EmptyOk,
      error: feedbackErrors,
    }),
    HttpApiEndpoint.get("getLiveCallSuggestionPreferences", PREFERENCES, {
      success: LiveCallSuggestionPreferences,
      error: LiveCallSuggestionPreferencesReadFailed,
    }),
    HttpApiEndpoint.put("setLiveCallSuggestionPreferences", PREFERENCES, {
      payload: LiveCallSuggestionPreferences,
      success: LiveCallSuggestionPreferences,
      error: LiveCallSuggestionPreferencesWriteFailed,
    }),
    HttpApiEndpoint.patch("setLiveCallSuggestionSwitches", PREFERENCES, {
      payload: LiveCallSuggestionSwitches,
      success: LiveCallSuggestionPreferences,
      error: [LiveCallSuggestionPreferencesWriteFailed, LiveCallSuggestionSwitchesEmpty],
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
