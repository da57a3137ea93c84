import { Schema } from "effect"
import { ObservedStopReason } from "../common/observed-values.ts"

export const MAX_SEGMENT_DURATION_SECONDS = 365 * 24 * 60 * 60

export const HealthCount = Schema.Int.check(Schema.isBetween({ minimum: 0, maximum: 1_000_000_000 }))

/** What the main process reports when a recording session ends. */
export const RecordingHealthReport = Schema.Struct({
  stopReason: ObservedStopReason,
  lastSegmentDurationSeconds: Schema.NullOr(
    Schema.Finite.check(Schema.isBetween({ minimum: 0, maximum: MAX_SEGMENT_DURATION_SECONDS })),
  ),
  captureSegments: HealthCount,
  audioLevelSamples: HealthCount,
  streamsStoppedMidCapture: HealthCount,
  sdkFaults: HealthCount,
  runtimeExits: HealthCount,
  transcriptEvents: HealthCount,
  transcriptFinals: HealthCount,
  speakerChangesWithinUtterance: HealthCount,
  eventsWithIdAndName: HealthCount,
  eventsWithNameOnly: HealthCount,
  eventsWithIdOnly: HealthCount,
  eventsWithNeither: HealthCount,
  eventsJoinedOtherSpeaker: HealthCount,
  backwardTextTransitions: HealthCount,
  peakEventsPerSecond: HealthCount,
  finalsDelivered: HealthCount,
  partialsDelivered: HealthCount,
  postFailures: HealthCount,
  finalsLost: HealthCount,
  partialsLost: HealthCount,
  participantEventsSent: HealthCount,
  participantEventsFailed: HealthCount,
})
export type RecordingHealthReport = typeof RecordingHealthReport.Type
