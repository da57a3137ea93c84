import type { TranscriptStreamEntry } from "#web/api/calls/call-streams.ts"
import { formatCueTime } from "#web/library/transcripts/clock-time.ts"
import { speakerNameOf } from "./transcript-line.ts"
import { spokenClockTime } from "./transcript-times.ts"

export interface PostCallSegment {
  readonly speaker: string
  /** Seconds into the call. */
  readonly startTime: number
  readonly text: string
}

const block = (time: string, speaker: string, text: string) => `${time && `[${time}] `}${speaker}: ${text}`

export const formatLiveTranscript = (
  entries: ReadonlyArray<TranscriptStreamEntry>,
  sessionStartedAt: string | null = null,
): string =>
  entries
    .filter(({ type }) => type === "complete")
    .map((entry) => block(spokenClockTime(entry, sessionStartedAt), speakerNameOf(entry.participantName), entry.text))
    .join("\n\n")

export const formatPostCallTranscript = (segments: ReadonlyArray<PostCallSegment>): string =>
  segments.map(({ speaker, startTime, text }) => block(formatCueTime(startTime), speaker, text)).join("\n\n")
