/*
 * Plays a scripted conversation as SDK events with two interval timers, one for transcript steps
 * and one for audio frames, which share the mute flag. Start resets the state of the recording,
 * sets the timers and then announces the recording; stop cancels them, lets the speakers leave and
 * then announces the end. The script position and the participant ids outlive a recording, so the
 * next one begins with the line that the last one hadn't completed.
 */
import { Effect } from "effect"
import type { Cancel, Schedule } from "../../../common/timers.ts"
import { RecallRealtimeEvent } from "../recall-events.ts"
import type { RecallEventName, StopRecordingRequest } from "../recall-sdk-module.ts"
import { DEFAULT_SIMULATED_WINDOW } from "./simulated-window.ts"

export interface TranscriptLine {
  readonly speaker: string
  readonly text: string
}

const DEFAULT_TRANSCRIPT_LINES: ReadonlyArray<TranscriptLine> = [
  { speaker: "Nora Quell", text: "Thanks for joining, what made you look for a new tool?" },
  { speaker: "Ivo Brandt", text: "Our team loses too much time writing up calls." },
  { speaker: "Nora Quell", text: "How many people would use it in the first quarter?" },
  { speaker: "Ivo Brandt", text: "About forty, if the price fits our budget." },
  { speaker: "Nora Quell", text: "Then let me send you an offer by Friday." },
]
const DEFAULT_TRANSCRIPT_INTERVAL_MS = 1000
const PARTIALS_PER_LINE = 2
const AUDIO_FRAME_INTERVAL_MS = 200
const AUDIO_FRAME_SAMPLE_COUNT = 3200
const S16LE_PEAK = 32_767
/**
 * Amplitudes as fractions of the peak, one per frame: eight frames of 200 ms repeat every 1.6
 * seconds. None may exceed 1, because `writeInt16LE` throws on a sample that doesn't fit 16 bits.
 */
const SPEECH_ENVELOPE = [0.15, 0.45, 0.8, 0.6, 0.9, 0.35, 0.55, 0.2]
const MUTED_AMPLITUDE = 0.002

/** The participant events that come with a speaker's first and second line. */
const PARTICIPANT_EVENT_BY_LINE = [RecallRealtimeEvent.ParticipantJoin, RecallRealtimeEvent.ParticipantUpdate]

export interface SyntheticCaptureConfig {
  readonly transcriptLines?: ReadonlyArray<TranscriptLine>
  readonly transcriptIntervalMs?: number
  readonly scheduleInterval: Schedule
  readonly now?: () => number
}

export interface SyntheticCapture {
  readonly prepare: () => Effect.Effect<string>
  readonly start: (request: StopRecordingRequest) => Effect.Effect<void>
  readonly stop: (request: StopRecordingRequest) => Effect.Effect<void>
  readonly setMuted: (muted: boolean) => void
}

/**
 * Samples alternate between plus and minus the peak, so all have the same magnitude and the
 * loudness depends on the amplitude alone. For 0.15 the peak is 4915, and the 3200 samples take
 * 6400 bytes.
 */
const squareWaveFrame = (amplitude: number): string => {
  const peak = Math.round(amplitude * S16LE_PEAK)
  const frame = Buffer.alloc(AUDIO_FRAME_SAMPLE_COUNT * 2)
  for (let sample = 0; sample < AUDIO_FRAME_SAMPLE_COUNT; sample++) {
    frame.writeInt16LE(sample % 2 === 0 ? peak : -peak, sample * 2)
  }
  return frame.toString("base64")
}

/** Emits the events that the SDK would send for a conversation, without recording anything. */
export const makeSyntheticCapture = (
  {
    now = Date.now,
    scheduleInterval,
    transcriptIntervalMs = DEFAULT_TRANSCRIPT_INTERVAL_MS,
    transcriptLines = DEFAULT_TRANSCRIPT_LINES,
  }: SyntheticCaptureConfig,
  emit: (type: RecallEventName, payload: unknown) => void,
): SyntheticCapture => {
  const participantIds = new Map<string, number>()
  // Counts the lines that each speaker has begun in this recording. Its keys are also the list of
  // those who leave at the stop.
  const linesBegun = new Map<string, number>()
  let timers: ReadonlyArray<Cancel> = []
  let lineIndex = 0
  let partialsSent = 0
  let awaitingFinal: TranscriptLine | null = null
  let audioTick = 0
  let muted = false

  const participantOf = (name: string) => {
    // A known name keeps its id and a new one gets the next, from 1. The first speaker ever heard
    // is therefore the host.
    const id = participantIds.get(name) ?? participantIds.size + 1
    participantIds.set(name, id)
    return { id, name }
  }

  const emitRealtime = (windowId: string, event: string, data: object) =>
    emit("realtime-event", { window: { id: windowId }, event, data: { data } })

  const emitParticipant = (windowId: string, event: string, speaker: string) => {
    const participant = participantOf(speaker)
    emitRealtime(windowId, event, {
      participant: { ...participant, is_host: participant.id === 1, platform: "desktop" },
      timestamp: { absolute: new Date(now()).toISOString() },
    })
  }

  const emitLine = (windowId: string, event: string, { speaker, text }: TranscriptLine) =>
    emitRealtime(windowId, event, {
      words: text.split(" ").map((word) => ({ text: word })),
      participant: participantOf(speaker),
    })

  const beginLine = (windowId: string, { speaker }: TranscriptLine) => {
    const begunBefore = linesBegun.get(speaker) ?? 0
    linesBegun.set(speaker, begunBefore + 1)
    // The count is the index: 0 gives the join, 1 the update, and from 2 on there is no event.
    const event = PARTICIPANT_EVENT_BY_LINE[begunBefore]
    if (event) emitParticipant(windowId, event, speaker)
  }

  /** Sends the final text of a line only after the next speaker has begun, as a real transcriber does. */
  const transcriptStep = (windowId: string) => {
    // The modulo repeats the script after its last line. For an empty script the index is NaN, so
    // there is no line and the step does nothing.
    const line = transcriptLines[lineIndex % transcriptLines.length]
    // Returns before any state changes, so the script resumes at the same step after unmuting.
    if (muted || !line) return
    if (partialsSent === 0) beginLine(windowId, line)
    emitLine(windowId, RecallRealtimeEvent.TranscriptPartial, line)
    if (awaitingFinal) emitLine(windowId, RecallRealtimeEvent.TranscriptFinal, awaitingFinal)
    awaitingFinal = null
    // With two partials per line, a line is complete at its second step. Its final then waits for
    // the first step of the following line.
    if (++partialsSent < PARTIALS_PER_LINE) return
    awaitingFinal = line
    partialsSent = 0
    lineIndex++
  }

  const audioStep = (windowId: string) => {
    // The tick also advances while muted: frames keep coming at the same rate, only much quieter.
    const speech = SPEECH_ENVELOPE[audioTick++ % SPEECH_ENVELOPE.length]!
    const buffer = squareWaveFrame(muted ? MUTED_AMPLITUDE : speech)
    emitRealtime(windowId, RecallRealtimeEvent.AudioFrame, { buffer })
  }

  const cancelTimers = () => {
    for (const cancel of timers) cancel()
    timers = []
  }

  return {
    prepare: () => Effect.succeed(DEFAULT_SIMULATED_WINDOW.id),
    start: ({ windowId }) =>
      Effect.sync(() => {
        // Without this, a second start with no stop between would leave the old timers running
        // beside the new ones.
        cancelTimers()
        muted = false
        audioTick = 0
        awaitingFinal = null
        partialsSent = 0
        // Makes the speakers join again in the new recording; their ids stay the same.
        linesBegun.clear()
        timers = [
          scheduleInterval(() => transcriptStep(windowId), transcriptIntervalMs),
          scheduleInterval(() => audioStep(windowId), AUDIO_FRAME_INTERVAL_MS),
        ]
        // Last, because a listener may respond with a stop, which must find the timers to cancel.
        emit("recording-started", { window: { id: windowId }, rawMedia: false })
      }),
    stop: ({ windowId }) =>
      Effect.sync(() => {
        cancelTimers()
        // Must come before the clear, which forgets who joined. A speaker who hasn't begun a line
        // in this recording sends no leave event.
        for (const speaker of linesBegun.keys()) {
          emitParticipant(windowId, RecallRealtimeEvent.ParticipantLeave, speaker)
        }
        linesBegun.clear()
        // Sent after the leave events, so that they still fall within the recording. A repeated
        // stop has nobody left to announce but sends this again.
        emit("recording-ended", { window: { id: windowId } })
      }),
    setMuted: (value) => void (muted = value),
  }
}
