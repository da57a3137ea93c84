import type { TranscriptAnchor } from "#web/api/assistance/on-call-action.ts"
import type { TranscriptStreamEntry } from "#web/api/calls/call-streams.ts"

export const UNNAMED_SPEAKER = "Speaker"

/** A finished line that the user can ask about. */
export type TranscriptLine = TranscriptAnchor

type Spoken = Pick<TranscriptStreamEntry, "participantId" | "participantName" | "text" | "timestamp">

export const speakerNameOf = (participantName: string | null): string =>
  participantName?.trim() ? participantName : UNNAMED_SPEAKER

export const transcriptAskTarget = ({ participantId, participantName, text, timestamp }: Spoken): TranscriptLine => ({
  speakerId: participantId,
  speakerName: speakerNameOf(participantName),
  ts: timestamp,
  text,
})

export const transcriptLineKey = ({ speakerId, text, ts }: Omit<TranscriptLine, "speakerName">): string =>
  [speakerId, ts, text].join("\0")
