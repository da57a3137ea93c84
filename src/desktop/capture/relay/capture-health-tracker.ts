/*
 * Turns raw signals about media streams into a limited number of log reports, and into one stop
 * report per stream and capture. A signal's count and the set of streams already reported belong
 * to the current capture, and both start afresh when its id changes. That change is also the
 * moment when the number of unlogged signals is reported. A system audio status is first
 * translated into a state, and then takes the same path as the other signals.
 */
import type { CaptureHealthMedia, CaptureHealthSource, CaptureHealthState } from "#contract/capture/capture-health.ts"

const LOGGED_SIGNALS_PER_SESSION = 50

const KNOWN_SYSTEM_AUDIO_STATUSES: ReadonlyMap<string, CaptureHealthState> = new Map([
  ["granted", "capturing"],
  ["denied", "stopped"],
  ["restricted", "stopped"],
  ["not_requested", "unreported"],
])

export const isKnownSystemAudioStatus = (status: string): boolean => KNOWN_SYSTEM_AUDIO_STATUSES.has(status)

/**
 * A status that isn't in the table becomes "unreported", so it can't cause a stop report.
 */
export const systemAudioState = (status: string): CaptureHealthState =>
  KNOWN_SYSTEM_AUDIO_STATUSES.get(status) ?? "unreported"

interface MediaStream {
  readonly media: CaptureHealthMedia
  readonly source: CaptureHealthSource
}

export interface CaptureHealthSignal extends MediaStream {
  readonly state: CaptureHealthState
  readonly windowId: string | null
}

export const streamKeyOf = ({ media, source }: MediaStream): string => `${media}:${source}`

/** `sessionId` is the id of the live capture, not of its backend session. */
export interface CaptureHealthObservers {
  readonly onSignal: (signal: CaptureHealthSignal & { readonly sessionId: string | null }) => void
  readonly onSignalsSuppressed: (report: { readonly sessionId: string | null; readonly suppressed: number }) => void
  readonly onCaptureStopped: (stream: MediaStream & { readonly sessionId: string }) => void
}

export interface CaptureHealthTracker {
  readonly recordSignal: (signal: CaptureHealthSignal) => void
  readonly recordSystemAudioStatus: (status: string) => void
  readonly notifySessionChanged: (captureId: string | null) => void
}

/** Reports how the capture's media streams change. An unstable one must not flood the log or the analytics. */
export const makeCaptureHealthTracker = (observers: CaptureHealthObservers): CaptureHealthTracker => {
  const reportedStopped = new Set<string>()
  let sessionId: string | null = null
  let signals = 0

  const recordSignal = (signal: CaptureHealthSignal): void => {
    // Signals past the limit are still counted, for the later report of how many were suppressed,
    // and still reach the stop check below.
    if (++signals <= LOGGED_SIGNALS_PER_SESSION) observers.onSignal({ ...signal, sessionId })
    if (sessionId === null || signal.state !== "stopped" || reportedStopped.has(streamKeyOf(signal))) return
    reportedStopped.add(streamKeyOf(signal))
    observers.onCaptureStopped({ sessionId, media: signal.media, source: signal.source })
  }

  return {
    recordSignal,
    recordSystemAudioStatus: (status) =>
      recordSignal({ media: "audio", source: "system-audio", state: systemAudioState(status), windowId: null }),
    notifySessionChanged: (next) => {
      // Being told the same id again must not reset the count, or a capture could log more than
      // its limit.
      if (next === sessionId) return
      const suppressed = signals - LOGGED_SIGNALS_PER_SESSION
      // Uses the id of the capture that is ending, so it must come before the id is replaced.
      if (suppressed > 0) observers.onSignalsSuppressed({ sessionId, suppressed })
      sessionId = next
      signals = 0
      reportedStopped.clear()
    },
  }
}
