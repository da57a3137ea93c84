import { Schema } from "effect"

export const CaptureHealthMedia = Schema.Literals(["audio", "video"])
export type CaptureHealthMedia = typeof CaptureHealthMedia.Type

/** The SDK's media-capture events, or its system-audio status. */
export const CaptureHealthSource = Schema.Literals(["stream", "system-audio"])
export type CaptureHealthSource = typeof CaptureHealthSource.Type

export const CaptureHealthState = Schema.Literals(["capturing", "stopped", "unreported"])
export type CaptureHealthState = typeof CaptureHealthState.Type

/** Who restarted the recording SDK's sidecar after it exited. */
export const RuntimeRecoveredBy = Schema.Literals(["sdk", "app", "none"])
export type RuntimeRecoveredBy = typeof RuntimeRecoveredBy.Type

export const RuntimeUptimeBucket = Schema.Literals([
  "under_1m",
  "1m_to_10m",
  "10m_to_1h",
  "1h_to_6h",
  "6h_to_24h",
  "24h_plus",
])
export type RuntimeUptimeBucket = typeof RuntimeUptimeBucket.Type

export const RuntimeExitSignal = Schema.String.check(Schema.isPattern(/^(none|other|SIG[A-Z0-9]+)$/))
export type RuntimeExitSignal = typeof RuntimeExitSignal.Type
