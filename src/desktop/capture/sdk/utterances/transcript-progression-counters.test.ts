/*
 * Feeds one utterance through the counters under a hand-set clock and compares the whole snapshot,
 * then checks that a reset restores the initial state.
 */
import { expect, test } from "vitest"
import { makeTranscriptProgressionCounters, type TranscriptObservation } from "./transcript-progression-counters.ts"

test("counts how an utterance's text, speaker and start changed, until it is reset", () => {
  let time = 0
  const counters = makeTranscriptProgressionCounters({ now: () => time })
  const untouched = counters.snapshot()
  const record = (at: number, observation: Partial<TranscriptObservation>) => {
    time = at
    counters.record({
      utteranceId: "u",
      textLength: 10,
      isFinal: false,
      speaker: "Ada",
      hasParticipantId: true,
      hasSpokenTiming: true,
      spokenStartMovedSeconds: null,
      ...observation,
    })
  }
  record(900, {})
  record(1000, { spokenStartMovedSeconds: -2, hasParticipantId: false })
  // Length 4 after 10 is the backward transition. The empty speaker differs from "Ada" and counts
  // as no name, so this event is the one under `idOnly`.
  record(1500, { textLength: 4, spokenStartMovedSeconds: -0.5, speaker: "" })
  expect(counters.snapshot().partialsPerFinal).toBeNull()
  // Still in second 1, together with 1000 and 1500, which makes the peak 3. The event at 900
  // belongs to second 0.
  record(1999, { textLength: 20, spokenStartMovedSeconds: 1, isFinal: true })
  // The final before it removed the utterance, so length 1 after 20 is neither a transition nor a
  // backward one.
  record(2000, { textLength: 1, speaker: null, hasParticipantId: false, hasSpokenTiming: false })
  for (const attachment of ["own", "unkeyed-joined-other", "unkeyed-joined-other", "keyed-adopted-unkeyed"] as const) {
    counters.recordAttachment(attachment)
  }

  expect(counters.snapshot()).toEqual({
    events: 5,
    finals: 1,
    partialsPerFinal: 4,
    transitions: 3,
    backwardTextTransitions: 1,
    unchangedResends: 1,
    peakEventsPerSecond: 3,
    speakerChangesWithinUtterance: 2,
    idAndName: 2,
    nameOnly: 1,
    idOnly: 1,
    neither: 1,
    unkeyedJoinedOther: 2,
    keyedAdoptedUnkeyed: 1,
    unkeyedClosedOther: 0,
    eventsWithSpokenTiming: 4,
    spokenStartReanchors: 2,
    maxReanchorSeconds: 2,
    spokenStartAdvances: 1,
    maxAdvanceSeconds: 1,
  })
  counters.reset()
  expect(counters.snapshot()).toEqual(untouched)
  // Shares its second with the event at 2000, so a peak of 1 shows that the reset dropped the
  // running rate as well.
  record(2001, {})
  expect(counters.snapshot()).toMatchObject({ transitions: 0, peakEventsPerSecond: 1 })
})
