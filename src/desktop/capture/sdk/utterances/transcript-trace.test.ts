/*
 * Checks the row limit, the numbers that stand in for utterances and speakers, and that a reset
 * starts them again.
 */
import { expect, test } from "vitest"
import { makeTranscriptTrace } from "./transcript-trace.ts"

test("keeps 5,000 rows of ordinals in place of ids and names, and counts the rest", () => {
  let time = 700
  // Moves on with each reading, so `t` stays in step only if the clock is read once per row.
  const trace = makeTranscriptTrace({ now: () => time++ })
  const timing = { spokenStart: 1, spokenEnd: 2, attachment: "own" } as const
  const record = (utteranceId: string, speaker: string | null) =>
    trace.record({ utteranceId, speaker, hasParticipantId: true, textLength: 3, isFinal: false, ...timing })
  record("first", "Ada")
  record("second", null)
  // Adds 4,999 events to the two above, which makes one more than fit.
  for (let count = 2; count < 5001; count++) record("first", "Ben")
  expect(trace.dropped()).toBe(1)
  expect(trace.rows()).toHaveLength(5000)
  expect(trace.rows().slice(0, 3)).toMatchObject([
    { t: 0, u: 0, s: 0 },
    { t: 1, u: 1, s: null },
    { t: 2, u: 0, s: 1 },
  ])

  trace.reset()
  record("second", "Ben")
  expect(trace.rows()).toEqual([{ t: 0, u: 0, s: 0, id: true, len: 3, fin: false, att: "own", ws: 1, we: 2 }])
  expect(trace.dropped()).toBe(0)
})
