import { Deferred, Effect } from "effect"
import type { DetectedMeeting } from "#contract/meetings/detected-meeting.ts"
import { logInfo } from "../../common/log-lines.ts"
import type { OrchestratorDeps } from "./collaborators.ts"
import { NO_CAPTURE, type OrchestratorState } from "./orchestrator-state.ts"

/** The recording slot: at most one start or capture holds it at a time. */
export const makeRecordingSlot = (
  state: OrchestratorState,
  { currentUserId, runFork }: Pick<OrchestratorDeps, "currentUserId" | "runFork">,
) => {
  const isCurrent = (generation: number): boolean => state.captureGeneration === generation

  /** Why the slot is taken only temporarily, or null if it isn't. */
  const temporaryHolder = (): string | null => {
    if (state.inFlightStop !== null || state.stopRetryLoop.isRunning())
      return "the previous recording is still stopping"
    const isStartUnderCheck = state.recording && state.startHoldGeneration === state.captureGeneration
    return isStartUnderCheck ? "a start holds the recording slot" : null
  }

  const stopSettled = Effect.suspend(() =>
    state.inFlightStop === null ? Effect.void : Deferred.await(state.inFlightStop.settled),
  )

  /** Waits for a stop that has given the slot back but hasn't finished. */
  const previousStopSettled: Effect.Effect<void> = Effect.suspend(() =>
    state.inFlightStop === null || state.recording ? Effect.void : Effect.andThen(stopSettled, previousStopSettled),
  )

  return {
    isCurrent,
    isLive: (generation: number): boolean => state.recording && isCurrent(generation),
    /** False also during a stop: its request was sent before, so it wouldn't stop a capture that starts now. */
    mayKeepNewCapture: (generation: number): boolean => isCurrent(generation) && state.inFlightStop === null,
    /** Whether the capture in the slot belongs to this claim. The recording id can't show that: a resume changes it. */
    holdsCaptureOf: (generation: number): boolean =>
      state.slotClaimGeneration === generation && state.activeCaptureId !== null,
    isTemporarilyHeld: (): boolean => temporaryHolder() !== null,
    /** The user whose recording holds the slot has signed out, or another has signed in. */
    isOwnerAway: (): boolean => state.recording && state.activeCaptureUserId !== currentUserId(),
    stopSettled,
    previousStopSettled,

    claim: (): number => {
      state.recording = true
      state.activeCaptureUserId = currentUserId()
      state.slotClaimGeneration = ++state.captureGeneration
      return state.captureGeneration
    },

    /** Releases the slot after a start, unless a capture is running: then only a stop may release it. */
    giveBackIfUnused: (generation: number): void => {
      if (state.slotClaimGeneration === generation && state.activeCaptureId === null) state.recording = false
    },

    tearDown: (): void => {
      Object.assign(state, NO_CAPTURE)
      state.recording = false
      state.paused = false
      state.lastCallPanel = null
      state.captureGeneration++
    },

    /** Whether the slot is taken. If it is so only temporarily, the detection is decided again when it is free. */
    slotTaken: ({ source }: DetectedMeeting): boolean => {
      const holder = temporaryHolder()
      if (holder === null) return state.recording
      state.heldOffEpoch = state.detectionEpoch
      runFork(logInfo(`Detection held off — ${holder}`, { source }))
      return true
    },
  }
}
export type RecordingSlot = ReturnType<typeof makeRecordingSlot>
