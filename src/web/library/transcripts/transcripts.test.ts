import { expect, test } from "vitest"
import { formatClockTime, formatCueTime } from "./clock-time.ts"
import { parseTimestampedTranscript } from "./timestamped-transcript.ts"
import { parseTranscriptLines } from "./transcript-lines.ts"
import { segmentTimeLabel } from "./transcript-segment.ts"
import { parseWebVtt } from "./web-vtt.ts"

test.for<[string, Array<string>]>([
  ["[Host] [00:01:02]: Hi there [Guest] [00:01:05]: Hello", ["Host 00:01:02 Hi there", "Guest 00:01:05 Hello"]],
  ["Intro[ Host ]\n[00:01:02]:One\n[sic] two", ["Host 00:01:02 One\n[sic] two"]],
  ["[Host] [00:01:02]: Hi[Guest] [00:01:05]: Hello", ["Host 00:01:02 Hi[Guest] [00:01:05]: Hello"]],
  ["[Host] [00:01:02]:\n[Guest] [00:01:05]: Hello", ["Guest 00:01:05 Hello"]],
  [
    "[Host] [00:01:02]: Hi [all] [Roth, Ada [EXT]] [00:01:05]: Hello [[Web] Guest [EX] [00:01:08]: Bye",
    ["Host 00:01:02 Hi [all]", "Roth, Ada [EXT] 00:01:05 Hello", "[Web] Guest [EX 00:01:08 Bye"],
  ],
  ["[Host][00:01:02]: Hi", []],
  ["[Host] [1:02:03]: Hi", []],
  ["[] [00:01:02]: Hi", []],
  ["[Host] [00:01:02]: ", []],
])("the timestamped transcript %j", ([text, entries]) => {
  expect(parseTimestampedTranscript(text).map((entry) => Object.values(entry).join(" "))).toEqual(entries)
})

test("WebVTT gives its cues without identifiers, settings and tags", () => {
  const blocks = [
    "\uFEFFWEBVTT - call",
    "NOTE\r00:00.000 --> 00:01.000\rNo cue",
    "intro\r\n00:01.000 --> 00:04.000 align:start\r\n<v Ada>Hello</v>\r\n there",
    "00:04.000 --> 00:05.000\n<b></b>",
    "1:00:05.000\t-->\t1:00:06.000\n1 < 2",
  ]
  expect(parseWebVtt(blocks.join("\r\n\r\n"))).toEqual([
    { timestamp: "00:01.000 --> 00:04.000", text: "Hello there" },
    { timestamp: "1:00:05.000 --> 1:00:06.000", text: "1 < 2" },
  ])
})

// With a backtracking pattern each of these takes minutes, and the test times out.
test("a megabyte of opening brackets is read in one pass", () => {
  expect(parseTimestampedTranscript(" [".repeat(500_000))).toEqual([])
  expect(parseTimestampedTranscript(`${" [".repeat(500_000)}Ada [EXT]] [00:01:02]: Hi`)).toHaveLength(1)
  expect(parseWebVtt(`00:01.000 --> 00:02.000\n${"<".repeat(1_000_000)}`)).toHaveLength(1)
})

test("a stored transcript has markers, continued lines and escapes", () => {
  const lines = ["dropped", "[Host] [00:00:05]: Hello", "\\[00:00:09] not a marker", "[1:02:03] Paused"]
  expect(parseTranscriptLines(lines.join("\n"))).toEqual([
    { speaker: "Host", startTimeMs: 5000, text: "Hello\n[00:00:09] not a marker" },
    { speaker: null, startTimeMs: 3_723_000, text: "Paused" },
  ])
})

test.for([
  [-3, "00:00", "00:00:00"],
  [65.9, "01:05", "00:01:05"],
  [3725, "1:02:05", "01:02:05"],
] as const)("%d seconds are %s, or %s", ([seconds, cue, clock]) => {
  expect([formatCueTime(seconds), formatClockTime(seconds)]).toEqual([cue, clock])
})

test("a segment shows the time of day only when the session's start is known", () => {
  const start = new Date(2026, 2, 4, 9, 30).toISOString()
  expect(segmentTimeLabel({ startTime: 90 }, start)).toEqual({
    primary: new Date(2026, 2, 4, 9, 31).toLocaleTimeString([], { hour: "2-digit", minute: "2-digit" }),
    title: "01:30 in",
  })
  for (const unknown of [null, "soon"])
    expect(segmentTimeLabel({ startTime: 90 }, unknown)).toEqual({ primary: "01:30" })
})
