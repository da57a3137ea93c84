import { Effect } from "effect"
import type { CallPipeline } from "./call-pipeline.ts"

/**
 * A reference to the call pipeline for services that are created before it and call back into it. Until the pipeline
 * exists, nothing counts as recording or detected.
 */
export const makePipelineReference = () => {
  let pipeline: CallPipeline | undefined
  return {
    fill: (built: CallPipeline): void => void (pipeline = built),
    current: (): CallPipeline | undefined => pipeline,
    orchestrator: () => pipeline?.orchestrator ?? null,
    isRecordingActive: (): boolean => pipeline?.orchestrator.isRecording() ?? false,
    isRecordingOwnerAway: (): boolean => pipeline?.isOwnerAway() ?? false,
    isMeetingDetected: (): boolean => pipeline?.isMeetingDetected() ?? false,
    currentCaptureSession: () => pipeline?.currentCaptureSession() ?? null,
    activeCallTarget: () => pipeline?.orchestrator.activeCallTarget() ?? null,
    rearmRecordingRuntime: (): void => pipeline?.rearmRecordingRuntime(),
    decideAgain: (): void => pipeline?.orchestrator.decideAgain(),
    ensureRecordingRuntime: (): Effect.Effect<void> => pipeline?.ensureRecordingRuntime ?? Effect.void,
    stopActiveRecording: (): Effect.Effect<void> => pipeline?.orchestrator.stopActiveRecording ?? Effect.void,
    stopPracticeCall: (): Effect.Effect<void> => pipeline?.orchestrator.stopManualCapture ?? Effect.void,
    endActiveRecordingForSuspend: (): Effect.Effect<void> =>
      Effect.catchCause(pipeline?.orchestrator.endActiveRecordingForSuspend ?? Effect.void, (cause) =>
        Effect.logError("suspend: end active recording failed", cause),
      ),
  }
}
export type PipelineReference = ReturnType<typeof makePipelineReference>
