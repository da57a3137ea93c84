import { Schema } from "effect"
import { AssistEvent } from "#contract/overlay/assist.ts"
import {
  ChatNoticeAuditEvent,
  ConsentAuditEvent,
  consentSourcePairsWithAction,
  failureReasonPairsWithOutcome,
} from "#contract/capture/audit-events.ts"
import { ClientDiagnostic } from "#contract/backend/client-diagnostic.ts"
import { nonEmptyTextUpTo, textUpTo, UuidText } from "#contract/common/field-kinds.ts"
import {
  DesktopParticipantEvent,
  SpokenStartRelativeSchema,
  TranscriptionLagBasis,
} from "#contract/capture/transcript.ts"

export const SessionTranscriptBody = Schema.Struct({
  text: textUpTo(16_384),
  participantName: Schema.optionalKey(Schema.NullOr(textUpTo(256))),
  participantId: textUpTo(256),
  isFinal: Schema.Boolean,
  utteranceId: Schema.optionalKey(nonEmptyTextUpTo(256)),
  spokenStartRelative: Schema.optionalKey(SpokenStartRelativeSchema),
  transcriptionLagMs: Schema.optionalKey(Schema.Finite),
  transcriptionLagBasis: Schema.optionalKey(TranscriptionLagBasis),
  sourceParticipantId: Schema.optionalKey(nonEmptyTextUpTo(256)),
})
export type SessionTranscriptBody = typeof SessionTranscriptBody.Type

/** The records of the main process, with the limits and rules that the backend enforces. */
export const ParticipantEventBody = Schema.Struct({
  ...DesktopParticipantEvent.fields,
  sourceParticipantId: nonEmptyTextUpTo(256),
  label: Schema.optionalKey(Schema.NullOr(textUpTo(256))),
  email: Schema.optionalKey(Schema.NullOr(textUpTo(320))),
  platform: Schema.optionalKey(Schema.NullOr(textUpTo(64))),
  /** The main process sends ISO text; epoch milliseconds are taken too. */
  observedAt: Schema.Union([Schema.Finite, Schema.Date]),
})
export type ParticipantEventBody = typeof ParticipantEventBody.Type

const recordingSessionId = Schema.optionalKey(Schema.NullOr(UuidText))

export const ConsentAuditBody = Schema.Struct({ ...ConsentAuditEvent.fields, recordingSessionId }).check(
  consentSourcePairsWithAction,
)
export type ConsentAuditBody = typeof ConsentAuditBody.Type

export const ChatNoticeAuditBody = Schema.Struct({ ...ChatNoticeAuditEvent.fields, recordingSessionId }).check(
  failureReasonPairsWithOutcome,
)
export type ChatNoticeAuditBody = typeof ChatNoticeAuditBody.Type

export const AssistEventBody = AssistEvent
export type AssistEventBody = typeof AssistEventBody.Type

export const ClientDiagnosticBody = ClientDiagnostic
export type ClientDiagnosticBody = typeof ClientDiagnosticBody.Type
