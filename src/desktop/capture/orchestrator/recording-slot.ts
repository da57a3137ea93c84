import { Deferred, Effect } from "effect"
import { makeListenerRegistry } from "../../common/listener-registry.ts"
import type { OrchestratorDeps } from "./collaborators.ts"
import { NO_CAPTURE, type OrchestratorState } from "./orchestrator-state.ts"

/** The recording slot: at most one start or capture holds it at a time. */
export const makeRecordingSlot = (
  state: OrchestratorState,
  { currentUserId }: Pick<OrchestratorDeps, "currentUserId">,
) => {
  const givenBack = makeListenerRegistry()
  const isCurrent = (generation: number): boolean => state.captureGeneration === generation

  const stopSettled = Effect.suspend(() =>
    state.inFlightStop === null ? Effect.void : Deferred.await(state.inFlightStop.settled),
  )

  /** Waits for a stop that has given the slot back but hasn't finished. */
  const previousStopSettled: Effect.Effect<void> = Effect.suspend(() =>
    state.inFlightStop === null || state.recording ? Effect.void : Effect.andThen(stopSettled, previousStopSettled),
  )

  /** A stop that fails is retried. */
  const isStopping = (): boolean => state.inFlightStop !== null || state.stopRetryLoop.isRunning()

  return {
    isCurrent,
    isLive: (generation: number): boolean => state.recording && isCurrent(generation),
    /** False also during a stop: its request was sent before, so it wouldn't stop a capture that starts now. */
    mayKeepNewCapture: (generation: number): boolean => isCurrent(generation) && state.inFlightStop === null,
    /** Whether the capture in the slot belongs to this claim. The recording id can't show that: a resume changes it. */
    holdsCaptureOf: (generation: number): boolean =>
      state.slotClaimGeneration === generation && state.activeCaptureId !== null,
    isStopping,
    /** True also while the previous recording is still stopping. */
    isTaken: (): boolean => state.recording || isStopping(),
    /** The user whose recording holds the slot has signed out, or another has signed in. */
    isOwnerAway: (): boolean => state.recording && state.activeCaptureUserId !== currentUserId(),
    stopSettled,
    previousStopSettled,

    claim: (callKey: number | null): number => {
      state.recording = true
      state.slotCallKey = callKey
      state.activeCaptureUserId = currentUserId()
      state.slotClaimGeneration = ++state.captureGeneration
      return state.captureGeneration
    },

    /** Releases the slot after a start, unless a capture is running: then only a stop may release it. */
    giveBackIfUnused: (generation: number): void => {
      if (state.slotClaimGeneration !== generation || state.activeCaptureId !== null || !state.recording) return
      state.recording = false
      state.slotCallKey = null
      givenBack.emit()
    },
    onGivenBack: givenBack.add,

    tearDown: (): void => {
      Object.assign(state, NO_CAPTURE)
      state.recording = false
      state.slotCallKey = null
      state.lastCallPanel = null
      state.captureGeneration++
    },
  }
}
export type RecordingSlot = ReturnType<typeof makeRecordingSlot>
