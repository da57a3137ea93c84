import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { MeetingCallPreferencesResponse } from "#contract/meetings/call-preference.ts"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { defaulted, textUpTo, UuidText } from "#contract/common/field-kinds.ts"
import { CalendarNotConnected, CalendarUnavailable } from "../calendar/calendar-errors.ts"
import { TimeRangeParams } from "../calendar/calendar-meeting.ts"
import { OkResponse } from "../common/answers.ts"
import { Authorization } from "../common/authorization.ts"
import { taggedErrorBodyAt } from "../common/tagged-error-body.ts"
import { envelopedEventStream, sseEnvelope } from "../streams/event-stream.ts"
import { ThreadNotFound } from "../threads/thread-errors.ts"
import { WorkspaceNotFound } from "../workspaces/workspace-errors.ts"
import { AutoJoinPreferenceUpdate, AutoJoinPreferenceWire, AutoJoinSyncResult, CancelAllTrigger } from "./auto-join.ts"
import { BotSessionWire, JoinCallRequest } from "./bot-session.ts"
import {
  AutoJoinBadRequest,
  BotCancellationFailed,
  CallJoinFailed,
  CallLeaveFailed,
  InvalidMeetingLink,
  SessionNotFound,
  TranscriptNotReady,
} from "./call-bot-errors.ts"
import { CallTranscriptWire } from "./call-transcript.ts"
import { ParticipantEventMessage } from "./live-participant.ts"

const params = { sessionId: UuidText }
const sessions = { success: Schema.Array(BotSessionWire) }

/** The meeting bot, sent into a call on request or by the calendar. */
export class CallBotsGroup extends HttpApiGroup.make("callBots")
  .add(
    HttpApiEndpoint.get("listActiveSessions", "/call-bots/sessions/active", sessions),
    HttpApiEndpoint.get("listEndedSessions", "/call-bots/sessions/ended", sessions),
    HttpApiEndpoint.post("joinCall", "/call-bots/sessions", {
      payload: JoinCallRequest,
      success: BotSessionWire,
      error: [InvalidMeetingLink, CallJoinFailed, WorkspaceNotFound, ThreadNotFound, SessionNotFound],
    }),
    HttpApiEndpoint.post("leaveCall", "/call-bots/sessions/:sessionId/leave", {
      params,
      success: OkResponse,
      error: [SessionNotFound, CallLeaveFailed],
    }),
    HttpApiEndpoint.get("getSession", "/call-bots/sessions/:sessionId", {
      params,
      success: BotSessionWire,
      error: SessionNotFound,
    }),
    HttpApiEndpoint.get("getTranscript", "/call-bots/sessions/:sessionId/transcript", {
      params,
      success: CallTranscriptWire,
      error: [SessionNotFound, TranscriptNotReady],
    }),
    HttpApiEndpoint.get("streamParticipantEvents", "/call-bots/sessions/:sessionId/participants/stream", {
      params,
      success: envelopedEventStream(sseEnvelope("participant", ParticipantEventMessage)),
      error: taggedErrorBodyAt(404),
    }),
    HttpApiEndpoint.get("getAutoJoinPreference", "/call-bots/auto-join/preference", {
      success: AutoJoinPreferenceWire,
    }),
    HttpApiEndpoint.put("setAutoJoinPreference", "/call-bots/auto-join/preference", {
      payload: AutoJoinPreferenceUpdate,
      success: AutoJoinPreferenceWire,
      error: [BotCancellationFailed, AutoJoinBadRequest],
    }),
    HttpApiEndpoint.post("syncAutoJoinMeetings", "/call-bots/auto-join/sync", {
      success: AutoJoinSyncResult,
      error: CalendarNotConnected,
    }),
    HttpApiEndpoint.get("getMeetingCallPreferences", "/call-bots/meeting-call-preferences", {
      query: TimeRangeParams,
      success: MeetingCallPreferencesResponse,
      error: [CalendarNotConnected, CalendarUnavailable],
    }),
    HttpApiEndpoint.get("listCpOverrideEvents", "/call-bots/auto-join/cp-override-events", {
      success: Schema.Struct({ callParticipantEventIds: Schema.Array(Schema.String) }),
    }),
    HttpApiEndpoint.post("cancelScheduledBot", "/call-bots/auto-join/cancel", {
      payload: Schema.Struct({ calendarEventId: textUpTo(512), meetingLink: textUpTo(2048) }),
      success: OkResponse,
      error: BotCancellationFailed,
    }),
    HttpApiEndpoint.post("cancelAllScheduledBots", "/call-bots/auto-join/cancel-all", {
      payload: Schema.Struct({ trigger: defaulted(CancelAllTrigger, "desktop_migration") }),
      success: Schema.Struct({ cancelledCount: Schema.Finite }),
      error: BotCancellationFailed,
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
