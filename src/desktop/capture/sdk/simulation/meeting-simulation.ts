/*
 * Wraps an SDK so that simulated events reach the same listeners as its own. Each listener is
 * registered twice, with the wrapped SDK and in a local map, and `emit` serves the map. With a
 * capture config, preparing, starting and stopping go to the synthetic capture instead of the SDK;
 * without one they stay with the SDK, and muting does nothing.
 */
import type { RecallEventListener, RecallEventName } from "../recall-sdk-module.ts"
import type { RecallSdk } from "../recall-sdk.ts"
import type { SimulatedWindow } from "./simulated-window.ts"
import { makeSyntheticCapture, type SyntheticCaptureConfig } from "./synthetic-capture.ts"

export interface MeetingSimulation {
  readonly sdk: RecallSdk
  readonly fire: (window: SimulatedWindow) => void
  readonly fireEnded: (window: SimulatedWindow) => void
  readonly setMuted: (muted: boolean) => void
}

/** For development builds: adds simulated meetings to the SDK's events, which the pipeline handles like real ones. */
export const wrapRecallSdkForSimulation = (sdk: RecallSdk, capture?: SyntheticCaptureConfig): MeetingSimulation => {
  const listeners = new Map<RecallEventName, Set<RecallEventListener>>()
  const emit = (type: RecallEventName, payload: unknown) => {
    // Goes through a copy, so a listener that adds or removes listeners during the event doesn't
    // change who receives it.
    for (const listener of [...(listeners.get(type) ?? [])]) listener(payload)
  }
  const synthetic = capture && makeSyntheticCapture(capture, emit)

  return {
    sdk: {
      ...sdk,
      addEventListener: (type, listener) => {
        sdk.addEventListener(type, listener)
        listeners.set(type, (listeners.get(type) ?? new Set()).add(listener))
      },
      removeEventListener: (type, listener) => {
        // Must undo both registrations, or a removed listener would still get simulated events.
        sdk.removeEventListener(type, listener)
        listeners.get(type)?.delete(listener)
      },
      ...(synthetic && {
        prepareDesktopAudioRecording: synthetic.prepare,
        startRecording: synthetic.start,
        stopRecording: synthetic.stop,
      }),
    },
    fire: (window) => emit("meeting-detected", { window }),
    fireEnded: (window) => emit("meeting-closed", { window }),
    setMuted: (muted) => synthetic?.setMuted(muted),
  }
}
