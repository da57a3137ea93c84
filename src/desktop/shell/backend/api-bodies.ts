import type { ChatNoticeOutcome, ConsentAction, ConsentSource } from "#contract/capture/audit-events.ts"
import type { ChatInjectionFailureReason } from "#contract/capture/capture-errors.ts"
import type { CaptureStartWindowSource, DesktopCaptureMode } from "#contract/capture/capture-session.ts"
import type { DesktopSettingsUpdates } from "#contract/shell/desktop-settings.ts"
import type { CallPlatform } from "#contract/meetings/meeting-platform.ts"
import type { CallResolveContext } from "#contract/common/observed-values.ts"
import type { Platform } from "#contract/capture/permissions.ts"
import { clipped } from "#contract/common/text.ts"
import type { DesktopParticipantEvent, TranscriptionLagBasis } from "#contract/capture/transcript.ts"
import { type ZoomIdentity, zoomIdentityToWire, type ZoomTitleReadOutcome } from "#contract/meetings/zoom-identity.ts"

export const MEETING_TITLE_MAX_LENGTH = 512
export const MEETING_LINK_MAX_LENGTH = 2048
export const ENVIRONMENT_TOKEN_MAX_LENGTH = 64

type Maybe<A> = A | null | undefined

export interface RecordingEnvironment {
  readonly osPlatform?: Maybe<Platform>
  readonly osVersion?: Maybe<string>
  readonly cpuArch?: Maybe<string>
  readonly recordingSdkVersion?: Maybe<string>
}

export type DesktopSettingsUpdate = Pick<
  DesktopSettingsUpdates,
  "adHocBehavior" | "chatInjectionEnabled" | "recordingMode"
>

export interface TimeRange {
  readonly start: Date
  readonly end: Date
}

export interface CallEvidence {
  readonly meetingLink?: Maybe<string>
  readonly zoomIdentity?: ZoomIdentity | undefined
  readonly recallTitle?: Maybe<string>
  readonly zoomTitle?: Maybe<string>
  readonly zoomTitleReadOutcome: ZoomTitleReadOutcome | null
  readonly platform: CallPlatform | null
  readonly context: CallResolveContext
}

export interface PracticeSessionInput {
  readonly threadId?: Maybe<string>
  readonly recallWindowId?: Maybe<string>
  readonly meetingTitle?: Maybe<string>
  readonly meetingLink?: Maybe<string>
  readonly recallSdkUploadId?: Maybe<string>
  readonly captureMode?: Maybe<DesktopCaptureMode>
  readonly captureWindowSource?: Maybe<CaptureStartWindowSource>
}

export interface DesktopSessionInput extends PracticeSessionInput {
  readonly workspaceId?: Maybe<string>
  readonly zoomIdentity?: ZoomIdentity | undefined
  readonly zoomTitle?: Maybe<string>
  readonly platform?: Maybe<CallPlatform>
  /** Absent and null differ: null says that the call was looked up and matched no event. */
  readonly detectedCalendarEventId?: Maybe<string>
  readonly calendarEventId?: Maybe<string>
}

export interface TranscriptPost {
  readonly text: string
  readonly participantName?: Maybe<string>
  readonly participantId: string
  readonly isFinal: boolean
  readonly utteranceId: string
  readonly spokenStartRelative?: Maybe<number>
  readonly transcriptionLagMs?: Maybe<number>
  readonly transcriptionLagBasis?: Maybe<TranscriptionLagBasis>
  readonly sourceParticipantId?: Maybe<string>
}

export interface ParticipantEventPost extends Omit<DesktopParticipantEvent, "observedAt"> {
  /** ISO 8601. */
  readonly observedAt: string
}

export interface WhisperSessionInput {
  readonly botSessionId: string
  readonly meetingLink: string
  readonly threadId: string | null
}

interface AuditPost {
  readonly id: string
  readonly recordingSessionId?: string
  /** ISO 8601. */
  readonly timestamp: string
}

export interface ConsentEventPost extends AuditPost {
  readonly action: ConsentAction
  readonly source: ConsentSource
  readonly disclosureTextVersion: string
}

export interface ChatNoticeEventPost extends AuditPost {
  readonly platform: string
  readonly outcome: ChatNoticeOutcome
  readonly failureReason: ChatInjectionFailureReason | null
  readonly noticeTextVersion: string
}

// Fields that are undefined below are omitted from the JSON.

const clippedTo = (limit: number) => (text: Maybe<string>) => (typeof text === "string" ? clipped(text, limit) : null)
const title = clippedTo(MEETING_TITLE_MAX_LENGTH)
const link = clippedTo(MEETING_LINK_MAX_LENGTH)
const environmentToken = clippedTo(ENVIRONMENT_TOKEN_MAX_LENGTH)

const zoomLinkOf = (identity: ZoomIdentity | undefined): Maybe<string> => {
  const zoomLink = identity && zoomIdentityToWire(identity).zoomLink
  return zoomLink === undefined ? undefined : link(zoomLink)
}

const captureFields = (input: PracticeSessionInput, environment: RecordingEnvironment) => ({
  captureMode: input.captureMode ?? null,
  captureWindowSource: input.captureWindowSource ?? null,
  osPlatform: environment.osPlatform ?? null,
  osVersion: environmentToken(environment.osVersion),
  cpuArch: environmentToken(environment.cpuArch),
  recordingSdkVersion: environmentToken(environment.recordingSdkVersion),
})

export const callEvidenceBody = (evidence: CallEvidence) => ({
  meetingLink: link(evidence.meetingLink),
  zoomLink: zoomLinkOf(evidence.zoomIdentity),
  recallTitle: title(evidence.recallTitle),
  zoomTitle: title(evidence.zoomTitle),
  zoomTitleReadOutcome: evidence.zoomTitleReadOutcome,
  platform: evidence.platform,
  context: evidence.context,
})

export const sessionBody = (input: DesktopSessionInput, environment: RecordingEnvironment) => ({
  threadId: input.threadId ?? null,
  workspaceId: input.workspaceId ?? null,
  recallWindowId: input.recallWindowId ?? null,
  meetingTitle: title(input.meetingTitle),
  meetingLink: link(input.meetingLink),
  zoomLink: zoomLinkOf(input.zoomIdentity),
  recallSdkUploadId: input.recallSdkUploadId ?? null,
  zoomTitle: title(input.zoomTitle),
  platform: input.platform ?? null,
  detectedCalendarEventId: input.detectedCalendarEventId,
  calendarEventId: input.calendarEventId ?? null,
  ...captureFields(input, environment),
})

export const practiceSessionBody = (input: PracticeSessionInput, environment: RecordingEnvironment) => ({
  threadId: input.threadId ?? null,
  recallWindowId: input.recallWindowId ?? null,
  meetingTitle: title(input.meetingTitle),
  meetingLink: link(input.meetingLink),
  recallSdkUploadId: input.recallSdkUploadId ?? null,
  ...captureFields(input, environment),
})

export const transcriptBody = (chunk: TranscriptPost) => ({
  text: chunk.text,
  participantName: chunk.participantName ?? null,
  participantId: chunk.participantId,
  isFinal: chunk.isFinal,
  utteranceId: chunk.utteranceId,
  spokenStartRelative: chunk.spokenStartRelative ?? undefined,
  transcriptionLagMs: chunk.transcriptionLagMs ?? undefined,
  transcriptionLagBasis: chunk.transcriptionLagBasis ?? undefined,
  sourceParticipantId: chunk.sourceParticipantId ?? undefined,
})

export const consentEventBody = (event: ConsentEventPost) => ({
  id: event.id,
  recordingSessionId: event.recordingSessionId ?? null,
  action: event.action,
  source: event.source,
  disclosureTextVersion: event.disclosureTextVersion,
  timestamp: event.timestamp,
})

export const chatNoticeEventBody = (event: ChatNoticeEventPost) => ({
  id: event.id,
  recordingSessionId: event.recordingSessionId ?? null,
  platform: event.platform,
  outcome: event.outcome,
  failureReason: event.failureReason,
  noticeTextVersion: event.noticeTextVersion,
  timestamp: event.timestamp,
})
