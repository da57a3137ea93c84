/*
 * Turns a stream of transcript observations into counts, peaks and maxima. Each observation is
 * counted by rate, attribution and start movement, then compared with the previous partial of its
 * utterance, whose length and speaker wait in a bounded touched map. A final removes that entry.
 * Attachments arrive through a call of their own, and a snapshot copies the counts and derives the
 * ratio from them.
 */
import { makeTouchedMap } from "./touched-map.ts"
import { type Attachment, MAX_OPEN_UTTERANCES } from "./utterance-tracker.ts"

/**
 * Beyond this number the least recently touched utterance is forgotten, and its next event counts
 * as a first one, not as a transition.
 */
const MAX_TRACKED_UTTERANCES = MAX_OPEN_UTTERANCES

const zeroCounts = () => ({
  events: 0,
  finals: 0,
  /** Events of an utterance that was seen before. */
  transitions: 0,
  backwardTextTransitions: 0,
  unchangedResends: 0,
  peakEventsPerSecond: 0,
  speakerChangesWithinUtterance: 0,
  idAndName: 0,
  nameOnly: 0,
  idOnly: 0,
  neither: 0,
  unkeyedJoinedOther: 0,
  keyedAdoptedUnkeyed: 0,
  unkeyedClosedOther: 0,
  eventsWithSpokenTiming: 0,
  spokenStartReanchors: 0,
  maxReanchorSeconds: 0,
  spokenStartAdvances: 0,
  maxAdvanceSeconds: 0,
})

export interface TranscriptProgressionSnapshot extends Readonly<ReturnType<typeof zeroCounts>> {
  /** Null before the first final. */
  readonly partialsPerFinal: number | null
}

export interface TranscriptObservation {
  readonly utteranceId: string
  readonly textLength: number
  readonly isFinal: boolean
  /** As the SDK reported it, not as it is shown. */
  readonly speaker: string | null
  readonly hasParticipantId: boolean
  readonly hasSpokenTiming: boolean
  /**
   * Negative for a move to an earlier start, positive for a later one. Null and 0 both count as no
   * move.
   */
  readonly spokenStartMovedSeconds: number | null
}

export interface TranscriptProgressionCounters {
  readonly record: (observation: TranscriptObservation) => void
  readonly recordAttachment: (attachment: Attachment) => void
  readonly snapshot: () => TranscriptProgressionSnapshot
  readonly reset: () => void
}

/**
 * "own" has no counter, so `recordAttachment` must rule it out before the lookup. The literal
 * types let the compiler check that each value names a field of the counts.
 */
const COUNT_BY_ATTACHMENT = {
  "unkeyed-joined-other": "unkeyedJoinedOther",
  "keyed-adopted-unkeyed": "keyedAdoptedUnkeyed",
  "unkeyed-closed-other": "unkeyedClosedOther",
} as const

/**
 * An empty speaker counts as no name, just like null.
 */
const attributionOf = ({ hasParticipantId, speaker }: TranscriptObservation) => {
  if (speaker) return hasParticipantId ? "idAndName" : "nameOnly"
  return hasParticipantId ? "idOnly" : "neither"
}

/** Counts how a recording's transcript developed, without keeping any of its content. */
export const makeTranscriptProgressionCounters = ({
  now = Date.now,
}: { readonly now?: () => number } = {}): TranscriptProgressionCounters => {
  const utterances = makeTouchedMap<string, { readonly lastLength: number; readonly lastSpeaker: string | null }>(
    MAX_TRACKED_UTTERANCES,
  )
  let counts = zeroCounts()
  let currentSecond: number | null = null
  let eventsThisSecond = 0

  const countRate = () => {
    // These are whole clock seconds, not a sliding window: events at 1999 and 2000 ms fall into
    // different seconds.
    const second = Math.floor(now() / 1000)
    eventsThisSecond = second === currentSecond ? eventsThisSecond + 1 : 1
    currentSecond = second
    counts.peakEventsPerSecond = Math.max(counts.peakEventsPerSecond, eventsThisSecond)
  }

  const countMove = (seconds: number) => {
    if (seconds < 0) {
      counts.spokenStartReanchors++
      // Kept as a positive distance, so a move of -2 gives 2.
      counts.maxReanchorSeconds = Math.max(counts.maxReanchorSeconds, -seconds)
    } else if (seconds > 0) {
      counts.spokenStartAdvances++
      counts.maxAdvanceSeconds = Math.max(counts.maxAdvanceSeconds, seconds)
    }
  }

  // Must run before `record` touches or removes the utterance, because it needs the entry left by
  // the previous partial. An utterance's first event has no such entry and counts nothing here.
  const countTransition = ({ speaker, textLength, utteranceId }: TranscriptObservation) => {
    const previous = utterances.entries.get(utteranceId)
    if (!previous) return
    counts.transitions++
    if (textLength < previous.lastLength) counts.backwardTextTransitions++
    if (textLength === previous.lastLength) counts.unchangedResends++
    // A name that drops to null and comes back counts as two changes.
    if (speaker !== previous.lastSpeaker) counts.speakerChangesWithinUtterance++
  }

  return {
    record: (observation) => {
      counts.events++
      countRate()
      counts[attributionOf(observation)]++
      if (observation.hasSpokenTiming) counts.eventsWithSpokenTiming++
      countMove(observation.spokenStartMovedSeconds ?? 0)
      countTransition(observation)
      const { isFinal, speaker, textLength, utteranceId } = observation
      if (!isFinal) return utterances.touch(utteranceId, { lastLength: textLength, lastSpeaker: speaker })
      counts.finals++
      utterances.remove(utteranceId)
    },
    recordAttachment: (attachment) => {
      if (attachment !== "own") counts[COUNT_BY_ATTACHMENT[attachment]]++
    },
    // The spread makes a copy, so later events don't alter a snapshot already taken. The ratio is
    // taken over all utterances together: 5 events with 1 final give 4.
    snapshot: () => ({
      ...counts,
      partialsPerFinal: counts.finals === 0 ? null : (counts.events - counts.finals) / counts.finals,
    }),
    reset: () => {
      counts = zeroCounts()
      // With no current second, the next event sets the running count to 1, so that count needs no
      // reset of its own.
      currentSecond = null
      utterances.clear()
    },
  }
}
