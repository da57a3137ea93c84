/*
 * Describes the full desktop API: the shared settings endpoints, plus acknowledgements, migration,
 * call resolution, recording sessions, diagnostics and audits. A session starts with one of the
 * two create endpoints. Pausing, resuming, transcripts, participants, health and the end then go
 * to paths under its id. A client without that id can ask for a thread's latest session, where
 * null is a valid answer. The constants hold options that several endpoints share; where an
 * endpoint spreads one and then sets the same key, the later key wins.
 */
import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import {
  ClientDiagnosticRateLimited,
  ConsentError,
  RecordingDisabled,
  RecordingSessionNotFound,
  RecordingTokenError,
  SessionEndPublishFailed,
  TranscriptIngestError,
} from "#contract/backend/backend-errors.ts"
import { ResolvedCall } from "#contract/meetings/call-resolution.ts"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { UuidText } from "#contract/common/field-kinds.ts"
import { RecordingHealthReport } from "#contract/capture/recording-health.ts"
import { EmptyResponse, OkResponse } from "../common/answers.ts"
import { Authorization } from "../common/authorization.ts"
import { DESKTOP_SETTINGS_ENDPOINTS } from "./desktop-settings-group.ts"
import { DesktopSettings, MigrationCompletedResponse, MigrationStatusResponse } from "./desktop-settings-wire.ts"
import {
  AssistEventBody,
  ChatNoticeAuditBody,
  ClientDiagnosticBody,
  ConsentAuditBody,
  ParticipantEventBody,
  SessionTranscriptBody,
} from "./ingestion.ts"
import { RecordingSessionView } from "./recording-session-view.ts"
import {
  DesktopCallResolveRequest,
  DesktopSessionCreateRequest,
  DesktopSessionResponse,
  PracticeSessionCreateRequest,
  SdkUploadTokenResponse,
} from "./recording-session-wire.ts"

/**
 * The key must equal the `:id` placeholder in the session paths. The lookup by thread has its own
 * parameter and one more path segment, so it doesn't clash with the lookup by id.
 */
const params = { id: UuidText }
/**
 * An endpoint that records an acknowledgement answers with the full settings, so the client needs
 * no further read to see the result.
 */
const settings = { success: DesktopSettings }
/**
 * Recording and practice sessions differ here only in path and payload: a client reads the same
 * answer and handles the same two failures for both. `as const` keeps the error list a tuple of
 * exactly these classes.
 */
const newSession = { success: DesktopSessionResponse, error: [RecordingSessionNotFound, RecordingDisabled] } as const
/**
 * Reading, pausing and resuming answer with the same view, so a client that pauses a session gets
 * its state from that call.
 */
const sessionView = { params, success: RecordingSessionView, error: RecordingSessionNotFound }
/**
 * The base for endpoints that send something to a session and get an empty answer. Ending a
 * session and sending a transcript set `error` after the spread, which replaces this value instead
 * of extending it. That is why their lists name RecordingSessionNotFound again; without it, the
 * error would drop out of their contract.
 */
const sessionReport = { params, success: EmptyResponse, error: RecordingSessionNotFound }
/**
 * The audit paths hold no session id, so ConsentError is the one failure declared here and a
 * missing session isn't among them.
 */
const audit = { success: EmptyResponse, error: ConsentError }

/** All that the backend serves for the desktop app. The main process calls it with a client of its own. */
export class DesktopShellGroup extends HttpApiGroup.make("desktopShell")
  .add(
    ...DESKTOP_SETTINGS_ENDPOINTS,
    HttpApiEndpoint.post("recordConsentCardAck", "/desktop/settings/consent-card-ack", settings),
    HttpApiEndpoint.post("recordFirstCloseTooltipShown", "/desktop/settings/first-close-tooltip-shown", settings),
    HttpApiEndpoint.get("getMigrationStatus", "/desktop/migration/status", { success: MigrationStatusResponse }),
    HttpApiEndpoint.get("getMigrationCompleted", "/desktop/migration/completed", {
      success: MigrationCompletedResponse,
    }),
    HttpApiEndpoint.post("recordMigrationCompleted", "/desktop/settings/migration-completed", settings),
    HttpApiEndpoint.post("mintSdkUploadToken", "/desktop/recording/sdk-upload-token", {
      success: SdkUploadTokenResponse,
      error: [RecordingTokenError, RecordingDisabled],
    }),
    HttpApiEndpoint.post("resolveDesktopCall", "/desktop/calls/resolve", {
      payload: DesktopCallResolveRequest,
      success: ResolvedCall,
    }),
    HttpApiEndpoint.post("createRecordingSession", "/desktop/sessions", {
      ...newSession,
      payload: DesktopSessionCreateRequest,
    }),
    HttpApiEndpoint.post("createPracticeSession", "/desktop/practice-sessions", {
      ...newSession,
      payload: PracticeSessionCreateRequest,
    }),
    HttpApiEndpoint.get("getRecordingSession", "/desktop/sessions/:id", sessionView),
    HttpApiEndpoint.get("getLatestDesktopSessionForThread", "/desktop/sessions/by-thread/:threadId", {
      params: { threadId: UuidText },
      success: Schema.NullOr(RecordingSessionView),
    }),
    HttpApiEndpoint.post("endRecordingSession", "/desktop/sessions/:id/end", {
      ...sessionReport,
      error: [RecordingSessionNotFound, SessionEndPublishFailed],
    }),
    HttpApiEndpoint.post("pauseRecordingSession", "/desktop/sessions/:id/pause", sessionView),
    HttpApiEndpoint.post("resumeRecordingSession", "/desktop/sessions/:id/resume", sessionView),
    HttpApiEndpoint.post("ingestSessionTranscript", "/desktop/sessions/:id/transcript", {
      ...sessionReport,
      payload: SessionTranscriptBody,
      error: [RecordingSessionNotFound, TranscriptIngestError],
    }),
    HttpApiEndpoint.post("ingestSessionParticipantEvent", "/desktop/sessions/:id/participants", {
      ...sessionReport,
      payload: ParticipantEventBody,
    }),
    HttpApiEndpoint.post("reportRecordingHealth", "/desktop/sessions/:id/health", {
      ...sessionReport,
      payload: RecordingHealthReport,
    }),
    HttpApiEndpoint.post("reportAssistEvent", "/desktop/assist-events", {
      payload: AssistEventBody,
      success: OkResponse,
    }),
    HttpApiEndpoint.post("reportClientDiagnostic", "/desktop/diagnostics", {
      payload: ClientDiagnosticBody,
      success: OkResponse,
      error: ClientDiagnosticRateLimited,
    }),
    HttpApiEndpoint.delete("deletePracticeSession", "/desktop/sessions/:id", { params, success: EmptyResponse }),
    HttpApiEndpoint.post("logConsentAudit", "/desktop/consent-audit", { ...audit, payload: ConsentAuditBody }),
    HttpApiEndpoint.post("logChatNoticeAudit", "/desktop/chat-notice-audit", {
      ...audit,
      payload: ChatNoticeAuditBody,
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
