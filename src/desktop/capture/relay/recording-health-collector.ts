import type { CaptureSession, StopReason } from "#contract/capture/capture-session.ts"
import { MAX_SEGMENT_DURATION_SECONDS, type RecordingHealthReport } from "#contract/capture/recording-health.ts"
import type { TranscriptProgressionSnapshot } from "../sdk/utterances/transcript-progression-counters.ts"
import { putBounded } from "./bounded-map.ts"
import { type CaptureHealthSignal, streamKeyOf } from "./capture-health-tracker.ts"
import type { ParticipantStats } from "./participant-event-relay.ts"
import type { DeliveryStats } from "./transcript-ledger.ts"

const MAX_CLOSED_TALLIES = 20

export interface ReportedStop {
  readonly reason: StopReason
  readonly durationSeconds: number | null
}

interface Tally {
  backendSessionId: string | null
  /** One id for the first start and one for every resume. */
  readonly recordingIds: Set<string>
  audioLevelSamples: number
  readonly stoppedStreams: Set<string>
  sdkFaults: number
  runtimeExits: number
  readonly progression: Map<string, TranscriptProgressionSnapshot>
  stop: ReportedStop | null
}

const newTally = (): Tally => ({
  backendSessionId: null,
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

const NOTHING_COUNTED: CaptureTotals = totalsOf(newTally())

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

/** Collects the health figures of each recording, across its pauses, until they are reported. */
export const makeRecordingHealthCollector = () => {
  const closed = new Map<string, Tally>()
  let open: Tally | null = null
  let isCapturing = false

  const whileCapturing = (count: (tally: Tally) => unknown): void => void (open !== null && isCapturing && count(open))

  const tallyOf = (backendSessionId: string): Tally | undefined =>
    open?.backendSessionId === backendSessionId ? open : closed.get(backendSessionId)

  return {
    observeCaptureState: ({ activeBackendSessionId, id, state }: CaptureSession): void => {
      isCapturing = state === "capturing"
      // The rest of an interrupted call belongs to the same session.
      if (isCapturing && open === null && activeBackendSessionId) {
        open = closed.get(activeBackendSessionId) ?? null
        closed.delete(activeBackendSessionId)
      }
      if (isCapturing) (open ??= newTally()).recordingIds.add(id)
      // In any state, because the session may be created when the capture is already paused.
      if (open !== null && activeBackendSessionId !== undefined) open.backendSessionId = activeBackendSessionId
      if (state !== "stopped") return
      if (open?.backendSessionId) putBounded(closed, open.backendSessionId, open, MAX_CLOSED_TALLIES)
      open = null
    },

    noteAudioLevelSample: (): void => whileCapturing((tally) => tally.audioLevelSamples++),
    noteSdkFault: (): void => whileCapturing((tally) => tally.sdkFaults++),
    noteCaptureHealth: (signal: CaptureHealthSignal): void => {
      if (signal.state === "stopped") whileCapturing((tally) => tally.stoppedStreams.add(streamKeyOf(signal)))
    },
    noteRuntimeExit: (): void => {
      if (open !== null) open.runtimeExits++
    },

    recordTranscriptProgression: (recordingId: string, snapshot: TranscriptProgressionSnapshot): void => {
      const tally = [open, ...closed.values()].find((candidate) => candidate?.recordingIds.has(recordingId))
      tally?.progression.set(recordingId, snapshot)
    },

    noteStop: (backendSessionId: string, stop: ReportedStop): void => {
      const tally = tallyOf(backendSessionId)
      if (tally !== undefined) tally.stop = stop
    },

    take: (backendSessionId: string): CaptureTotals | null => {
      const tally = tallyOf(backendSessionId)
      if (tally === undefined) return null
      if (tally === open) open = null
      else closed.delete(backendSessionId)
      return totalsOf(tally)
    },
  }
}
export type RecordingHealthCollector = ReturnType<typeof makeRecordingHealthCollector>
