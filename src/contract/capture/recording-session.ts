import { Schema } from "effect"
import { DesktopCaptureMode } from "./capture-session.ts"
import { NullableText, nullWhenAbsent } from "../common/field-kinds.ts"

export const RecordingSessionStatus = Schema.Literals(["active", "ended", "failed"])
export type RecordingSessionStatus = typeof RecordingSessionStatus.Type

export const RECORDING_SESSION_ACTIVE_STATUS = "active" satisfies RecordingSessionStatus

export const RecordingSessionSource = Schema.Literal("desktop")
export type RecordingSessionSource = typeof RecordingSessionSource.Type

export const RecordingSessionKind = Schema.Literals(["meeting", "practice"])
export type RecordingSessionKind = typeof RecordingSessionKind.Type

export const SessionTranscriptionEngine = Schema.Literals(["deepgram", "built_in", "fallback"])
export type SessionTranscriptionEngine = typeof SessionTranscriptionEngine.Type

/** The backend's record of a recording that the desktop app makes. */
export const DesktopRecordingSession = Schema.Struct({
  id: Schema.String,
  organizationId: Schema.String,
  userId: Schema.String,
  threadId: NullableText,
  recallWindowId: NullableText,
  recallSdkUploadId: NullableText,
  meetingLink: NullableText,
  meetingTitle: NullableText,
  calendarEventId: NullableText,
  status: RecordingSessionStatus,
  source: RecordingSessionSource,
  kind: RecordingSessionKind,
  startedAt: Schema.Date,
  endedAt: Schema.NullOr(Schema.Date),
  pausedAt: Schema.NullOr(Schema.Date),
  resumedAt: nullWhenAbsent(Schema.Date),
  transcriptionEngine: nullWhenAbsent(SessionTranscriptionEngine),
  captureMode: nullWhenAbsent(DesktopCaptureMode),
})
export type DesktopRecordingSession = typeof DesktopRecordingSession.Type

export const PracticeSellerAction = Schema.Literals(["brought_on", "help_me_respond", "panel_opened", "asked", "ended"])
export type PracticeSellerAction = typeof PracticeSellerAction.Type

export const PracticeCallState = Schema.Struct({
  sessionId: Schema.String,
  ended: Schema.Boolean,
  orvoBroughtOn: Schema.Boolean,
  waitingFor: Schema.NullOr(PracticeSellerAction),
})
export type PracticeCallState = typeof PracticeCallState.Type
