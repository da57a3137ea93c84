/*
 * Gathers the figures of a recording in one tally, and turns them into a report when they are
 * taken. Observed capture states decide which tally is current and whether a trouble counts at the
 * moment it is noted. Segments that share a start time add to the same tally, and a different
 * start time replaces it. Taking the totals empties the collector, so the delivery and participant
 * figures are merged in separately, from values that the caller passes.
 */
import type { CaptureSession, StopReason } from "#contract/capture/capture-session.ts"
import { MAX_SEGMENT_DURATION_SECONDS, type RecordingHealthReport } from "#contract/capture/recording-health.ts"
import type { TranscriptProgressionSnapshot } from "../sdk/utterances/transcript-progression-counters.ts"
import { type CaptureHealthSignal, streamKeyOf } from "./capture-health-tracker.ts"
import type { ParticipantStats } from "./participant-event-relay.ts"
import type { DeliveryStats } from "./transcript-ledger.ts"

export interface ReportedStop {
  readonly reason: StopReason
  readonly durationSeconds: number | null
}

interface Tally {
  /** The same for all parts of a recording. */
  readonly startedAt: Date
  /** One id for the first start and one for every resume. */
  readonly recordingIds: Set<string>
  audioLevelSamples: number
  /**
   * Holds stream keys, so a stream that stops repeatedly, or in several segments, counts once for
   * the recording.
   */
  readonly stoppedStreams: Set<string>
  sdkFaults: number
  runtimeExits: number
  /**
   * Keyed by recording id. Each segment keeps its latest snapshot only, because snapshots are
   * added up across segments and an earlier one would be counted twice.
   */
  readonly progression: Map<string, TranscriptProgressionSnapshot>
  stop: ReportedStop | null
}

const newTally = (startedAt: Date): Tally => ({
  startedAt,
  recordingIds: new Set(),
  audioLevelSamples: 0,
  stoppedStreams: new Set(),
  sdkFaults: 0,
  runtimeExits: 0,
  progression: new Map(),
  stop: null,
})

/**
 * Null for an impossible duration, which results when the system clock is changed during a call. The backend would
 * reject the whole report because of it.
 */
const reportableDuration = (seconds: number | null): number | null =>
  seconds !== null && seconds >= 0 && seconds <= MAX_SEGMENT_DURATION_SECONDS ? seconds : null

/**
 * Counts are summed over the segments, but the peak is the highest of any segment. The extra 0
 * there keeps the result from being `-Infinity` when no snapshot was recorded.
 */
const totalsOf = (tally: Tally) => {
  const segments = [...tally.progression.values()]
  const sumOf = (count: Exclude<keyof TranscriptProgressionSnapshot, "partialsPerFinal">) =>
    segments.reduce((sum, segment) => sum + segment[count], 0)
  return {
    stopReason: tally.stop?.reason ?? null,
    lastSegmentDurationSeconds: reportableDuration(tally.stop?.durationSeconds ?? null),
    captureSegments: tally.recordingIds.size,
    audioLevelSamples: tally.audioLevelSamples,
    streamsStoppedMidCapture: tally.stoppedStreams.size,
    sdkFaults: tally.sdkFaults,
    runtimeExits: tally.runtimeExits,
    transcriptEvents: sumOf("events"),
    transcriptFinals: sumOf("finals"),
    speakerChangesWithinUtterance: sumOf("speakerChangesWithinUtterance"),
    eventsWithIdAndName: sumOf("idAndName"),
    eventsWithNameOnly: sumOf("nameOnly"),
    eventsWithIdOnly: sumOf("idOnly"),
    eventsWithNeither: sumOf("neither"),
    eventsJoinedOtherSpeaker: sumOf("unkeyedJoinedOther"),
    backwardTextTransitions: sumOf("backwardTextTransitions"),
    peakEventsPerSecond: Math.max(0, ...segments.map((segment) => segment.peakEventsPerSecond)),
  }
}
type CaptureTotals = Readonly<ReturnType<typeof totalsOf>>

/**
 * Stands in when there is no tally, so that a report still has every field: zeros for the counts,
 * and null for the stop's reason and duration.
 */
const NOTHING_COUNTED: CaptureTotals = totalsOf(newTally(new Date(0)))

export const toRecordingHealthReport = (
  totals: CaptureTotals | null,
  delivery: DeliveryStats,
  participants: ParticipantStats,
): RecordingHealthReport => ({
  ...(totals ?? NOTHING_COUNTED),
  ...delivery,
  participantEventsSent: participants.sent,
  participantEventsFailed: participants.failed,
})

/** Collects the health figures of one recording at a time, across its pauses, until they are taken for its report. */
export const makeRecordingHealthCollector = () => {
  let latest: Tally | null = null
  let state: CaptureSession["state"] = "stopped"

  // Drops whatever is noted before the first capture, during a pause, after a stop or after the
  // totals were taken.
  const whileCapturing = (count: (tally: Tally) => unknown): void =>
    void (latest !== null && state === "capturing" && count(latest))

  return {
    observeCaptureState: (session: CaptureSession): void => {
      // Stored before the early return, since a pause or stop must also end the counting.
      state = session.state
      if (state !== "capturing") return
      // Compares the times by value, because two `Date` objects for the same moment are not equal
      // by `===`. A resume keeps its tally this way.
      if (latest?.startedAt.getTime() !== session.startedAt.getTime()) latest = newTally(session.startedAt)
      latest.recordingIds.add(session.id)
    },

    noteAudioLevelSample: (): void => whileCapturing((tally) => tally.audioLevelSamples++),
    noteSdkFault: (): void => whileCapturing((tally) => tally.sdkFaults++),
    noteCaptureHealth: (signal: CaptureHealthSignal): void => {
      if (signal.state === "stopped") whileCapturing((tally) => tally.stoppedStreams.add(streamKeyOf(signal)))
    },
    noteRuntimeExit: (): void => {
      // Unlike the other troubles, an exit also counts during a pause, so this checks for
      // "stopped" instead of using `whileCapturing`.
      if (latest !== null && state !== "stopped") latest.runtimeExits++
    },

    recordTranscriptProgression: (recordingId: string, snapshot: TranscriptProgressionSnapshot): void => {
      // Accepts a snapshot after the capture has stopped, as long as the totals haven't been
      // taken. One for an id outside the current tally is ignored.
      if (latest?.recordingIds.has(recordingId)) latest.progression.set(recordingId, snapshot)
    },

    noteStop: (stop: ReportedStop): void => {
      // The last stop wins, so the reported reason and duration are those of the final segment.
      if (latest !== null) latest.stop = stop
    },

    /** Must be called when a call is over, before the next one is recorded. */
    take: (): CaptureTotals | null => {
      const totals = latest && totalsOf(latest)
      // A second call returns null, and late notes have no tally to change.
      latest = null
      return totals
    },
  }
}
export type RecordingHealthCollector = ReturnType<typeof makeRecordingHealthCollector>
