import { describe, expect, test } from "vitest"
import { PILOT_REVIEW } from "#local/recording-sdk/call-script.ts"
import { collect, makeLocalBindings } from "./local-sdk.fixture.ts"

const word = (text: string, start: number, end: number, absolute?: unknown) => ({
  text,
  start_timestamp: { relative: start },
  end_timestamp: { relative: end, absolute },
})

describe("transcript", () => {
  test("of a whole call has one utterance for each line, shaped once for any number of listeners", async () => {
    const { activeWindow, bindings, control, logged, resultOf } = await makeLocalBindings()
    const [chunks, second] = [collect(bindings.onTranscript), collect(bindings.onTranscript)]
    const progressions = collect(bindings.onTranscriptProgression)
    control.startCall(PILOT_REVIEW)
    activeWindow.set(PILOT_REVIEW.window.id)
    await resultOf(bindings.start(null), PILOT_REVIEW.endsAt)
    await resultOf(bindings.stop)

    const lines = PILOT_REVIEW.steps.flatMap((step) => (step.does === "say" ? [[step.who.name, step.text]] : []))
    const finals = chunks.filter(({ isFinal }) => isFinal)
    expect(finals.map(({ speaker, text }) => [speaker, text])).toEqual(lines)
    expect([...new Set(chunks.map(({ utteranceId }) => utteranceId))]).toEqual(finals.map((last) => last.utteranceId))
    expect(second).toEqual(chunks)
    expect(progressions).toMatchObject([
      { recordingId: "rec-1", snapshot: { events: chunks.length, finals: lines.length } },
    ])
    expect(logged("desktop_transcript_progression")).toMatchObject([
      { annotations: { finals: String(lines.length), backward_rate: "0.0000" } },
    ])

    activeWindow.set("w1")
    await resultOf(bindings.start(null))
    bindings.publishTranscriptProgression()
    expect(progressions.at(-1)).toMatchObject({ recordingId: "rec-2", snapshot: { events: 0 } })
  })

  test.each([
    ["2026-03-10T11:00:04.5+02:00", "absolute", 4500],
    ["2026-03-10T09:01Z", "absolute", 60_000],
    ["2026-03-10T09:00:04", "relative", 6000],
    [1_773_133_204_000, "relative", 6000],
  ])("takes the end stamp %j as %s, and counts starts from the whole capture", async (absolute, basis, after) => {
    const { bindings, control, now, realtime, resultOf } = await makeLocalBindings()
    const askedAt = now()
    const chunks = collect(bindings.onTranscript)
    control.confirmStartsBy({ afterMs: 1000 })
    await resultOf(bindings.start(null, 120), 1000)
    realtime("transcript.data", { words: [word("a", 4, 5, absolute), word("b", 3, 4)], participant: { id: 0 } })
    expect(chunks).toMatchObject([
      { spokenStartRelative: 123, spokenEndBasis: basis, spokenEndAt: askedAt + after, sourceParticipantId: "0" },
    ])
  })

  test("passes on what has no words, timing or usable id, and drops what is malformed", async () => {
    const { bindings, control, logs, now, realtime } = await makeLocalBindings()
    const chunks = collect(bindings.onTranscript)
    realtime("transcript.partial_data", { words: [], participant: { id: "x".repeat(257) } })
    realtime("transcript.data", { words: "confidential" })
    control.emit("realtime-event", null)
    expect(chunks).toStrictEqual([
      {
        text: "",
        speaker: null,
        timestamp: now(),
        isFinal: false,
        utteranceId: expect.any(String),
        spokenStartRelative: null,
      },
    ])
    expect(logs.map(({ message }) => message)).toEqual([
      "Rejected malformed transcript payload",
      "Rejected malformed realtime-event envelope",
    ])
    expect(JSON.stringify(logs)).not.toContain("confidential")
  })

  test.each([{ id: null }, {}, "w1"])("is passed on although its window comes as %j", async (window) => {
    const { bindings, control } = await makeLocalBindings()
    const chunks = collect(bindings.onTranscript)
    control.emit("realtime-event", { event: "transcript.data", window, data: { data: { words: [{ text: "hello" }] } } })
    expect(chunks).toMatchObject([{ text: "hello" }])
  })

  test("is subscribed to until the last listener is removed", async () => {
    const { bindings, control } = await makeLocalBindings()
    const [first, second] = [bindings.onTranscript(() => {}), bindings.onTranscript(() => {})]
    first()
    first()
    expect(control.listenerCount("realtime-event")).toBe(1)
    second()
    expect(control.listenerCount("realtime-event")).toBe(0)
  })
})

test("participants are passed on when they have a usable id, and logged without name or address", async () => {
  const { bindings, logged, logs, now, realtime } = await makeLocalBindings()
  const events = collect(bindings.onParticipantEvent)
  const ada = { id: 2, name: "Ada", email: "ada@vessim.example", is_host: true, platform: "desktop" }
  realtime("participant_events.join", { participant: ada, timestamp: { absolute: "2026-01-01T00:00:00Z" } })
  realtime("participant_events.leave", { participant: { id: "b", name: "" }, timestamp: { absolute: "soon" } })
  realtime("participant_events.update", { participant: { id: "x".repeat(257) } })
  realtime("participant_events.update", null)
  realtime("participant_events.join", { participant: { id: true } })
  expect(events.map((event) => Object.values(event))).toEqual([
    ["join", "2", "Ada", "ada@vessim.example", true, "desktop", Date.UTC(2026, 0, 1)],
    ["leave", "b", null, null, false, null, now()],
  ])
  expect(logged("Recall participant update received")).toHaveLength(2)
  expect(logged("Rejected malformed participant join payload")).toHaveLength(1)
  expect(JSON.stringify(logs)).not.toMatch(/ada/i)
})

test.each([
  ["no sample", [], [0]],
  ["one sample and an odd byte", [0x00, 0x10, 0xff], [0.5]],
  ["a negative and a positive sample", [0x00, 0xf8, 0x00, 0x08], [0.25]],
  ["full scale", [0xff, 0x7f, 0x00, 0x80], [1]],
  ["too many bytes", Array.from({ length: 196_609 }, () => 0), []],
])("an audio frame of %s gives its level", async (_, bytes, expected) => {
  const { bindings, realtime } = await makeLocalBindings()
  const levels = collect(bindings.onAudioLevel)
  realtime("audio_mixed_raw.data", { buffer: Buffer.from(bytes).toString("base64") })
  expect(levels).toEqual(expected)
})

test("reports stopped streams and the SDK's errors", async () => {
  const { bindings, control } = await makeLocalBindings()
  const [health, faults] = [collect(bindings.onCaptureHealth), collect(bindings.onSdkError)]
  control.emit("media-capture-status", { window: { id: "w1" }, type: "audio", capturing: false })
  control.emit("media-capture-status", { window: { id: "w1" }, type: "smell", capturing: true })
  for (const fault of [{ type: "upload" }, { type: "encoder", window: { id: "w1" } }, {}]) control.emit("error", fault)
  expect(health).toEqual([{ media: "audio", source: "stream", state: "stopped", windowId: "w1" }])
  expect(faults).toEqual([
    { type: "upload", windowId: null },
    { type: "encoder", windowId: "w1" },
  ])
})
