import { Deferred, Effect } from "effect"
import type { DetectedMeeting } from "#contract/meetings/detected-meeting.ts"
import { logInfo } from "../../common/log-lines.ts"
import type { OrchestratorDeps } from "./collaborators.ts"
import { NO_CAPTURE, type OrchestratorState } from "./orchestrator-state.ts"

/** The one place for a recording: at most one start or capture holds it. */
export const makeRecordingSlot = (
  state: OrchestratorState,
  { currentUserId, runFork }: Pick<OrchestratorDeps, "currentUserId" | "runFork">,
) => {
  const isCurrent = (generation: number): boolean => state.captureGeneration === generation

  /** Why the slot may be free again in a moment, if it may. */
  const passingHolder = (): string | null => {
    if (state.inFlightStop !== null || state.stopRetryLoop.isRunning())
      return "the previous recording is still stopping"
    const isStartUnderCheck = state.recording && state.startHoldGeneration === state.captureGeneration
    return isStartUnderCheck ? "a start holds the recording slot" : null
  }

  const stopSettled = Effect.suspend(() =>
    state.inFlightStop === null ? Effect.void : Deferred.await(state.inFlightStop.settled),
  )

  /** A stop frees the slot before it has sent the rest of the transcript; what starts meanwhile would cut that off. */
  const previousStopSettled: Effect.Effect<void> = Effect.suspend(() =>
    state.inFlightStop === null || state.recording ? Effect.void : Effect.andThen(stopSettled, previousStopSettled),
  )

  return {
    isCurrent,
    isLive: (generation: number): boolean => state.recording && isCurrent(generation),
    /** A stop in flight has made its request already: it would tear down without reaching a capture that starts now. */
    mayKeepNewCapture: (generation: number): boolean => isCurrent(generation) && state.inFlightStop === null,
    /** Whether the capture in the slot is this claim's. Its recording id can't tell: a resume changes that. */
    holdsCaptureOf: (generation: number): boolean =>
      state.slotClaimGeneration === generation && state.activeCaptureId !== null,
    isHeldInPassing: (): boolean => passingHolder() !== null,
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

    /** For a start that is over. One that left a capture running keeps the slot: only a stop may free it then. */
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

    /** A detection that finds the slot taken only in passing is remembered, to be decided when the holder is done. */
    slotTaken: ({ source }: DetectedMeeting): boolean => {
      const holder = passingHolder()
      if (holder === null) return state.recording
      state.heldOffEpoch = state.detectionEpoch
      runFork(logInfo(`Detection held off — ${holder}`, { source }))
      return true
    },
  }
}
export type RecordingSlot = ReturnType<typeof makeRecordingSlot>
