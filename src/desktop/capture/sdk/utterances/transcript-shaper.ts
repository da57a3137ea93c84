/*
 * Builds a transcript chunk from each SDK event. The words give the text and the spoken span, the
 * tracker derives an utterance id from participant and span, and that id then keys both the
 * counters and the speaker latch. This state and the two time bases belong to one recording, so
 * the order of calls is `reset`, `noteRecordingStarted`, then `shape` for each event.
 */
import type { TranscriptChunk } from "#contract/capture/transcript.ts"
import { participantKeyOf } from "../participant-events.ts"
import type { RecallTranscriptEvent, RecallTranscriptWord } from "../recall-events.ts"
import { makeSpeakerLatch } from "./speaker-latch.ts"
import {
  makeTranscriptProgressionCounters,
  type TranscriptProgressionSnapshot,
} from "./transcript-progression-counters.ts"
import { makeTranscriptTrace } from "./transcript-trace.ts"
import { makeUtteranceTracker } from "./utterance-tracker.ts"
import { absoluteEndOfWords, spokenSpanOfWords } from "./word-timing.ts"

export interface TranscriptShaper {
  /** Must be called before every recording. The offset is how far into the whole capture that recording begins. */
  readonly reset: (resumeOffsetSeconds: number) => void
  /** Must be called when the recording starts, because the SDK's word timings are relative to that. */
  readonly noteRecordingStarted: () => void
  readonly shape: (event: RecallTranscriptEvent, isFinal: boolean) => TranscriptChunk
  readonly snapshot: () => TranscriptProgressionSnapshot
}

/** Converts the SDK's transcript events to transcript chunks. */
export const makeTranscriptShaper = ({ now }: { readonly now: () => number }): TranscriptShaper => {
  const counters = makeTranscriptProgressionCounters({ now })
  // The tracker reports the attachment from within `next`, so it is counted just before the rest
  // of the same event.
  const tracker = makeUtteranceTracker({ now, onAttachment: counters.recordAttachment })
  const latch = makeSpeakerLatch()
  const trace = makeTranscriptTrace({ now })
  // Applies to spoken starts only: if the recording begins 60 seconds into the capture, a start of
  // 2 becomes 62.
  let spokenStartOffsetSeconds = 0
  let recordingStartedAtMs: number | null = null

  // Prefers the absolute end. Otherwise it adds the relative end to the recording's start: 2.5
  // seconds after 10,000 ms gives 12,500. If neither can be had, both fields are left out of the
  // chunk.
  const spokenEndOf = (
    words: ReadonlyArray<RecallTranscriptWord>,
    relativeEnd: number | null,
  ): Pick<TranscriptChunk, "spokenEndAt" | "spokenEndBasis"> => {
    const absoluteEnd = absoluteEndOfWords(words)
    if (absoluteEnd !== null) return { spokenEndAt: absoluteEnd, spokenEndBasis: "absolute" }
    if (relativeEnd === null || recordingStartedAtMs === null) return {}
    return { spokenEndAt: recordingStartedAtMs + relativeEnd * 1000, spokenEndBasis: "relative" }
  }

  const shape = (event: RecallTranscriptEvent, isFinal: boolean): TranscriptChunk => {
    const { participant, words } = event.data.data
    const participantKey = participantKeyOf(participant?.id)
    const speaker = participant?.name ?? null
    const text = words.map((word) => word.text).join(" ")
    const span = spokenSpanOfWords(words)
    // Call this once per event, because it changes which utterances are open. The counters and the
    // latch need the id it returns.
    const { spokenStartMovedSeconds, spokenStartRelative, utteranceId } = tracker.next({
      participantKey,
      isFinal,
      spokenStart: span.start,
      spokenEnd: span.end,
    })
    // Gets the speaker as reported, since the latched name would hide the very changes that are
    // counted.
    counters.record({
      utteranceId,
      textLength: text.length,
      isFinal,
      speaker,
      hasParticipantId: participantKey !== null,
      hasSpokenTiming: span.start !== null,
      spokenStartMovedSeconds,
    })
    return {
      text,
      speaker: latch.resolve({ utteranceId, speaker, isFinal }),
      timestamp: now(),
      isFinal,
      utteranceId,
      spokenStartRelative: spokenStartRelative === null ? null : spokenStartRelative + spokenStartOffsetSeconds,
      ...spokenEndOf(words, span.end),
      ...(participantKey !== null && { sourceParticipantId: participantKey }),
    }
  }

  return {
    reset: (resumeOffsetSeconds) => {
      // Each `reset` is called detached from its object, so none of them may rely on `this`.
      for (const { reset } of [tracker, latch, counters, trace]) reset()
      spokenStartOffsetSeconds = resumeOffsetSeconds
      // Until the next start is noted, a relative end yields no spoken end, where the previous
      // recording's start would give a wrong time.
      recordingStartedAtMs = null
    },
    noteRecordingStarted: () => void (recordingStartedAtMs = now()),
    shape,
    snapshot: counters.snapshot,
  }
}
