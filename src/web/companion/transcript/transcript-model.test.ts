import { expect, test } from "vitest"
import { UtteranceId } from "#contract/common/identifiers.ts"
import type { TranscriptStreamEntry } from "#web/api/calls/call-streams.ts"
import { localClockTime } from "../clock-time.ts"
import { aliasHostDetections, aliasHostSpeaker } from "./host-speaker.ts"
import { matchDetectionsToLines } from "./line-flags.ts"
import { formatLiveTranscript, formatPostCallTranscript } from "./transcript-copy.ts"
import { speakerNameOf } from "./transcript-line.ts"
import { applyTranscriptEntries, EMPTY_TRANSCRIPT_MODEL } from "./transcript-model.ts"
import { transcriptRowTimeLabel } from "./transcript-times.ts"

/** "speaker time[#id] text", a partial one ending in "…". */
const entry = (short: string, more: Partial<TranscriptStreamEntry> = {}): TranscriptStreamEntry => {
  const [, speaker, timestamp, id, text, dots] = /^(\S+) (\w+)(?:#(\w+))? (.*?)(…)?$/.exec(short)!
  return {
    organizationId: "org",
    botSessionId: "call",
    participantId: speaker!,
    participantName: speaker!,
    timestamp: timestamp!,
    text: text!,
    type: dots ? "partial" : "complete",
    ...(id && { utteranceId: UtteranceId.make(id) }),
    ...more,
  }
}

const fold = (...entries: ReadonlyArray<TranscriptStreamEntry>) =>
  applyTranscriptEntries(EMPTY_TRANSCRIPT_MODEL, entries)

test.each([
  [
    "partials without ids share a row until it is complete",
    ["A 1 a…", "A 2 ab…", "A 3 abc", "A 4 d…"],
    ["A:1 abc", "A:4 d…"],
  ],
  ["a row adopts an id and keeps its key", ["A 1 a…", "A 2#u ab", "A 3#u abc"], ["A:1 abc"]],
  ["a late partial doesn't reopen a row", ["A 1#u ab", "A 2#u a…"], ["u ab"]],
  ["a new id closes its speaker's open row", ["A 1#u a…", "A 2#v b…", "A 3#v bc…"], ["u a", "v bc…"]],
  ["an open row with an id isn't taken over", ["A 1#u a…", "A 2 b…", "A 3 bc"], ["u a", "A:2 bc"]],
  ["each speaker has an open row", ["A 1 a…", "B 2 b…", "A 3 aa…", "B 4 bb"], ["A:1 aa…", "B:2 bb"]],
  [
    "a replay doubles nothing",
    ["A 1 a…", "A 2 ab", "B 3#u c", "A 4 d…", "A 2 ab", "B 3#u c", "A 5 de"],
    ["A:1 ab", "u c", "A:4 de"],
  ],
])("%s", (_, entries, rows) => {
  const { sections } = fold(...entries.map((short) => entry(short)))
  expect(
    sections.flat().map(({ clientKey, text, type }) => `${clientKey} ${text}${type === "partial" ? "…" : ""}`),
  ).toEqual(rows)
})

test("an update keeps the earliest spoken start, the other rows and the model before it", () => {
  const before = fold(entry("B 0#b hi"), entry("A 1#u a…", { spokenStartRelative: 12.5 }))
  const updates = [12, undefined, 13].map((start) => entry("A 2#u ab…", start ? { spokenStartRelative: start } : {}))
  const after = applyTranscriptEntries(before, updates)
  expect([before, after].map(({ sections }) => sections[0]![1]!.spokenStartRelative)).toEqual([12.5, 12])
  expect(after.sections[0]![0]).toBe(before.sections[0]![0])
  expect(applyTranscriptEntries(after, [entry("B 3#b h…")])).toBe(after)
})

const START = "2026-03-10T09:00:00.000Z"
const at = (time: string) => `2026-03-10T${time}.000Z`

test.each([
  [
    { timestamp: at("11:00:00"), spokenStartRelative: 3725 },
    START,
    { primary: localClockTime(at("10:02:05")), title: "1:02:05 in" },
  ],
  [{ timestamp: at("09:01:05") }, START, { primary: localClockTime(at("09:01:05")), title: "01:05 in" }],
  [{ timestamp: at("09:01:05") }, null, { primary: localClockTime(at("09:01:05")) }],
  [{ timestamp: "never", spokenStartRelative: 0 }, null, { primary: "00:00" }],
])("the time of %j in a call that began at %s", (row, start, label) => {
  expect(transcriptRowTimeLabel(row, start)).toEqual(label)
})

test("a copy has the finished lines, with a time where one is known", () => {
  const entries = [
    entry("A 1 Hi.", { timestamp: START }),
    entry("B never Hello.", { participantName: null }),
    entry("A 3 So…"),
  ]
  expect(formatLiveTranscript(entries)).toBe(`[${localClockTime(START)}] A: Hi.\n\nSpeaker: Hello.`)
  expect(formatPostCallTranscript([{ speaker: "A", startTime: 65, text: "Hi." }])).toBe("[01:05] A: Hi.")
})

test("a participant with a blank name is called like one without a name", () => {
  expect([null, "", " ", "Ada"].map(speakerNameOf)).toEqual(["Speaker", "Speaker", "Speaker", "Ada"])
})

test.each([
  ["HOST ", " Mara ", "Mara"],
  ["Host", " ", "Host"],
  ["Hostetler", "Mara", "Hostetler"],
  [null, "Mara", null],
])("the speaker %j of the user %j shows as %j", (name, self, shown) => {
  expect(aliasHostSpeaker(name, self)).toBe(shown)
})

test.each([
  ["a long quote within a line", "ada", "price is too high", ["Ada_Vessim 1 Well, the PRICE is too high."], ["1"]],
  ["a line within a longer quote", "Ada", "So. It is too high. Sorry", ["Ada 1 it is too high"], ["1"]],
  ["a short quote only as the whole line", "Ada", "too high", ["Ada 1 Too high.", "Ada 2 Far too high"], ["1"]],
  ["the newest finished line", "Ada", "too high", ["Ada 1 too high", "Ada 2 too high", "Ada 3 too high…"], ["2"]],
  ["no other surname or part of a word", "Ada Roth", "too high", ["Ada_Vessim 1 too high", "Ad 2 too high"], []],
  ["the host under the user's name", "host", "too high", ["Mara 1 too high"], ["1"]],
])("a detection flags %s", (_, speaker, quote, lines, times) => {
  const detections = (["objection", "question"] as const).map((category) => ({ category, speaker, quote }))
  const flags = matchDetectionsToLines(
    aliasHostDetections(detections, "Mara"),
    lines.map((line) => entry(line)),
  )
  expect([...flags].map(([key, { category }]) => [key.split("\0")[1], category])).toEqual(
    times.map((time) => [time, "objection"]),
  )
})

test("a flag follows the transcript as it grows and is corrected", () => {
  const detections = [{ category: "question", speaker: "Ada", quote: "why now" }] as const
  const [first, other, again] = ["Ada 1 Why now", "Ben 2 Because", "Ada 3 Why now"].map((line) => entry(line))
  const corrected = entry("Ada 3 Why not")
  const flaggedTimes = [
    [first!],
    [first!, other!],
    [first!, other!, again!],
    [first!, other!, corrected],
    [other!],
  ].map((entries) => [...matchDetectionsToLines(detections, entries).keys()].map((key) => key.split("\0")[1]).join())
  expect(flaggedTimes).toEqual(["1", "1", "3", "1", ""])
})

test("in a long call an old open row is still continued, once, and a replay doubles nothing", () => {
  const lines = Array.from({ length: 300 }, (_, line) => entry(`B ${line}#u${line} Line`))
  const call = [entry("A 0 a…"), ...lines, entry("A 1 ab"), entry("A 2 c"), ...lines]
  const model = call.reduce((model, next) => applyTranscriptEntries(model, [next]), EMPTY_TRANSCRIPT_MODEL)
  const rows = model.sections.flat()
  expect([rows.length, rows[0]?.text, rows.at(-1)?.text]).toEqual([302, "ab", "c"])
  const { sections } = applyTranscriptEntries(model, [entry("A 3 cd")])
  expect(sections.map((section, place) => section === model.sections[place])).toEqual([true, false])
})
