/*
 * Runs the tracker on short scripts of events, with a hand-set clock and ids that count up from 1,
 * so that equal ids in a result mean a shared utterance. The table covers where events are placed.
 * The later tests cover the reported attachments, the start times, the inactivity limit and the
 * cap on open utterances.
 */
import { expect, test } from "vitest"
import { type Attachment, makeUtteranceTracker } from "./utterance-tracker.ts"

const setUp = () => {
  const clock = { now: 0 }
  const attachments: Array<Attachment> = []
  let ids = 0
  const tracker = makeUtteranceTracker({
    now: () => clock.now,
    generateId: () => String(++ids),
    onAttachment: (attachment) => attachments.push(attachment),
  })
  /** "ada:1-2!" is a final of Ada's, spoken from second 1 to 2; "?" is an event without a participant. */
  const hear = (event: string) => {
    const [, who, start, end, final] = /^([\w?]+)(?::([\d.]+)-([\d.]+))?(!)?$/.exec(event)!
    return tracker.next({
      participantKey: who === "?" ? null : who!,
      isFinal: final !== undefined,
      spokenStart: start === undefined ? null : Number(start),
      spokenEnd: end === undefined ? null : Number(end),
    })
  }
  const idsOf = (events: string) => events.split(" ").map((event) => hear(event).utteranceId)
  return { attachments, clock, hear, idsOf }
}

// Each digit in the last column is the id given to the event in the same position. For the larger
// overlap, 0.5-3.5 shares 1.5 seconds with 0-2 but only 0.5 with 3-5, so it joins 1. For equal
// overlaps, 1-4 shares one second with each turn, and turn 1 was touched last.
test.each([
  ["a final closes its utterance", "ada:1-2 ada:1-3 ada:1-4! ada:1-5", "1112"],
  ["people who talk at once stay apart", "ada:1-2 ben:1-2 ada:1-3 ben:1-3!", "1212"],
  ["a late final finds its turn beside the next one", "ada:1-2 ada:5-6 ada:1.1-2.5! ada:5-7", "1212"],
  ["spans that only touch are two turns", "ada:1-2 ada:2-3", "12"],
  ["the larger overlap wins", "ada:0-2 ada:3-5 ada:0.5-3.5", "121"],
  ["equal overlaps go to the one touched last", "ada:0-2 ada:3-5 ada:0-2 ada:1-4", "1211"],
  ["no timing continues the only open turn, which keeps its place", "ada:1-1 ada ada:1-1", "111"],
  ["no timing continues none of two turns", "ada:1-2 ada:5-6 ada", "123"],
  ["an unknown speaker joins the turn touched last", "ada ben ada ? ?! ada", "121113"],
  ["an unknown speaker claims no span", "ada:1-2 ?:8-9 ada:8.5-9", "112"],
  ["an unknown speaker's turn is adopted once", "? ? ada ben ada", "11121"],
])("%s", (_, events, ids) => {
  expect(setUp().idsOf(events).join("")).toBe(ids)
})

test("reports how each event was assigned", () => {
  const { attachments, idsOf } = setUp()
  // The second "?" continues an utterance that has no participant either, so it is "own". Ada then
  // adopts that utterance, which makes the next "?" a guest in hers, and the final closes it.
  idsOf("? ? ada ? ?!")
  expect(attachments).toEqual(["own", "own", "keyed-adopted-unkeyed", "unkeyed-joined-other", "unkeyed-closed-other"])
})

test("keeps the earliest start and reports how far the participant's own events moved it", () => {
  const { hear } = setUp()
  // The "?" event pulls the utterance's start to 1 but reports no move and leaves Ada's own span
  // at 1.5. Her final is measured from there: 2.5 - 1.5 = 1, while the earliest start stays 1.
  const heard = ["ada:2-3", "ada:1.5-3", "?:1-4", "ada:2.5-4!"].map(hear)
  expect(heard.map((one) => [one.utteranceId, one.spokenStartRelative, one.spokenStartMovedSeconds])).toEqual([
    ["1", 2, null],
    ["1", 1.5, -0.5],
    ["1", 1, null],
    ["1", 1, 1],
  ])
})

test("closes an utterance after more than fifteen seconds without events", () => {
  const { clock, hear } = setUp()
  // A gap of exactly 15,000 ms keeps the utterance open. The last gap is 15,001, counted from the
  // second event and not from the first.
  const ids = [0, 15_000, 30_001].map((at) => {
    clock.now = at
    return hear("ada").utteranceId
  })
  expect(ids).toEqual(["1", "1", "2"])
})

test("the 65th open utterance replaces the least recently touched one", () => {
  const { hear, idsOf } = setUp()
  for (let speaker = 1; speaker <= 64; speaker++) hear(`p${speaker}`)
  // Touching p1 first leaves p2 as the oldest, so p65 evicts p2. It comes back last with the new
  // id 66, while p1 and p3 keep theirs.
  expect(idsOf("p1 p65 p1 p3 p2")).toEqual(["1", "65", "1", "3", "66"])
})
