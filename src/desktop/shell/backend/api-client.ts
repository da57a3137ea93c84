import { Effect, type Schema } from "effect"
import type { AssistEvent } from "#contract/overlay/assist.ts"
import { MeetingCallPreferencesResponse } from "#contract/meetings/call-preference.ts"
import type { ClientDiagnostic } from "#contract/backend/client-diagnostic.ts"
import type { DesktopAuthPlatform } from "#contract/session/desktop-auth.ts"
import type { RecordingHealthReport } from "#contract/capture/recording-health.ts"
import type { AutoJoinPolicy } from "#contract/capture/recording-mode.ts"
import * as Answer from "./api-answers.ts"
import * as Body from "./api-bodies.ts"
import { type ApiRequestDeps, makeApiRequest } from "./api-request.ts"

export interface ApiClientDeps extends ApiRequestDeps {
  /** Whether a user is signed in, even if their access token has expired. */
  readonly hasSession: () => boolean
  readonly recordingEnvironment?: Body.RecordingEnvironment
}

const sessionPath = (id: string, action = ""): string => `/desktop/sessions/${encodeURIComponent(id)}${action}`

const rangeQuery = ({ end, start }: Body.TimeRange): string =>
  new URLSearchParams({ start: start.toISOString(), end: end.toISOString() }).toString()

/**
 * The main process's only client for the backend's REST API. Every operation fails with `ApiClientError` only. Beyond
 * one token refresh and one resend after a network reset, retries are up to the caller.
 */
export const makeApiClient = (deps: ApiClientDeps) => {
  const { recordingEnvironment = {} } = deps
  const request = makeApiRequest(deps)
  const get = <A>(path: string, answer: Schema.Codec<A, unknown>) => request(answer, { method: "GET", path })
  const put = <A>(path: string, answer: Schema.Codec<A, unknown>, body: object) =>
    request(answer, { method: "PUT", path, body })
  const post = <A>(path: string, answer: Schema.Codec<A, unknown>, body?: object) =>
    request(answer, { method: "POST", path, ...(body && { body }) })

  return {
    /** An expired token counts: the next request refreshes it. */
    hasToken: deps.hasSession,
    getCurrentOrganizationId: () =>
      Effect.map(get("/auth/me", Answer.CurrentUserOrganizationResponse), ({ organizationId }) => organizationId),
    reportSignupAttribution: (input: { readonly state: string; readonly platform: DesktopAuthPlatform }) =>
      post("/auth/desktop/attribution", Answer.SignupAttributionResponse, input),

    getDesktopSettings: () => get("/desktop/settings", Answer.DesktopSettingsResponse),
    updateDesktopSettings: (update: Body.DesktopSettingsUpdate) =>
      put("/desktop/settings", Answer.DesktopSettingsResponse, update),
    recordOnboardingAck: () => post("/desktop/settings/onboarding-ack", Answer.DesktopSettingsResponse),
    recordConsentCardAck: () => post("/desktop/settings/consent-card-ack", Answer.DesktopSettingsResponse),
    getMigrationStatus: () => get("/desktop/migration/status", Answer.MigrationStatusResponse),
    setAutoJoinPreference: (mode: AutoJoinPolicy) =>
      put("/call-bots/auto-join/preference", Answer.AutoJoinPreferenceResponse, { mode }),

    getCalendarMeetings: (range: Body.TimeRange) =>
      get(`/calendar/meetings?${rangeQuery(range)}`, Answer.CalendarMeetingsResponse),
    getMeetingCallPreferences: (range: Body.TimeRange) =>
      get(`/call-bots/meeting-call-preferences?${rangeQuery(range)}`, MeetingCallPreferencesResponse).pipe(
        Effect.map(({ meetings }) => meetings),
      ),
    listPerMeetingOverrides: () => get("/desktop/per-meeting-overrides", Answer.PerMeetingOverridesResponse),
    resolveDesktopCall: (evidence: Body.CallEvidence) =>
      request(Answer.ResolvedDesktopCallResponse, {
        method: "POST",
        path: "/desktop/calls/resolve",
        body: Body.callEvidenceBody(evidence),
        abortWhenInterrupted: true,
      }),

    mintSdkUploadToken: () => post("/desktop/recording/sdk-upload-token", Answer.SdkUploadTokenResponse),
    createDesktopSession: (input: Body.DesktopSessionInput) =>
      post("/desktop/sessions", Answer.DesktopSessionResponse, Body.sessionBody(input, recordingEnvironment)),
    createDesktopPracticeSession: (input: Body.PracticeSessionInput) =>
      post(
        "/desktop/practice-sessions",
        Answer.DesktopSessionResponse,
        Body.practiceSessionBody(input, recordingEnvironment),
      ),
    getDesktopSession: (id: string) => get(sessionPath(id), Answer.DesktopSessionStatusResponse),
    endDesktopSession: (id: string) => post(sessionPath(id, "/end"), Answer.EmptyResponse, {}),
    pauseDesktopSession: (id: string) => post(sessionPath(id, "/pause"), Answer.EmptyResponse, {}),
    resumeDesktopSession: (id: string) => post(sessionPath(id, "/resume"), Answer.EmptyResponse, {}),
    postTranscript: (id: string, chunk: Body.TranscriptPost) =>
      request(Answer.EmptyResponse, {
        method: "POST",
        path: sessionPath(id, "/transcript"),
        body: Body.transcriptBody(chunk),
        idempotent: true, // The backend recognises a repeat by its utterance id.
      }),
    postParticipantEvent: (id: string, event: Body.ParticipantEventPost) =>
      post(sessionPath(id, "/participants"), Answer.EmptyResponse, event),
    reportRecordingHealth: (id: string, report: RecordingHealthReport) =>
      post(sessionPath(id, "/health"), Answer.EmptyResponse, report),
    startWhisperSession: (input: Body.WhisperSessionInput) =>
      post("/whisper/sessions", Answer.WhisperSessionResponse, input),

    logConsentEvent: (event: Body.ConsentEventPost) =>
      post("/desktop/consent-audit", Answer.EmptyResponse, Body.consentEventBody(event)),
    logChatNoticeEvent: (event: Body.ChatNoticeEventPost) =>
      post("/desktop/chat-notice-audit", Answer.EmptyResponse, Body.chatNoticeEventBody(event)),
    reportAssistEvent: (event: AssistEvent) => post("/desktop/assist-events", Answer.OkResponse, event),
    reportClientDiagnostic: (report: ClientDiagnostic) => post("/desktop/diagnostics", Answer.OkResponse, report),
  }
}
export type ApiClient = Readonly<ReturnType<typeof makeApiClient>>
