import type { CaptureSession } from "#contract/capture/capture-session.ts"
import { makeRecordingHealthCollector } from "../relay/recording-health-collector.ts"
import { makeActiveWindowRef } from "../sdk/active-window-ref.ts"
import { makeAudioCaptureManager } from "../sdk/audio-capture-manager.ts"
import { makeCaptureSdkBindings } from "../sdk/capture-sdk-bindings.ts"
import { makeRecallMeetingDetector } from "../sdk/recall-meeting-detector.ts"
import { makeCaptureStateWrapper } from "./capture-state-wrapper.ts"
import type { CallPipelineDeps } from "./pipeline-deps.ts"

/** Builds what uses the recording SDK directly: the meeting detector, and the capture with its state and health. */
export const makeCaptureLayer = (deps: CallPipelineDeps) => {
  const { activeWindow = makeActiveWindowRef(), apiClient, monotonicNowMs, now, permissions, recallSdk, runFork } = deps
  const bindings = makeCaptureSdkBindings({ recallSdk, apiClient, activeWindow, runFork, now, monotonicNowMs })
  const manager = makeAudioCaptureManager({ bindings, permissions, now })

  const health = makeRecordingHealthCollector()
  // Through the manager, which decodes each audio frame once for all its listeners.
  manager.onAudioLevel(health.noteAudioLevelSample)
  bindings.onCaptureHealth(health.noteCaptureHealth)
  bindings.onSdkError(health.noteSdkFault)
  bindings.onTranscriptProgression(({ recordingId, snapshot }) =>
    health.recordTranscriptProgression(recordingId, snapshot),
  )

  /** Another user who signs in sees that the microphone is still on, but not for which call. */
  const forCurrentUser = (session: CaptureSession): CaptureSession => {
    const userId = deps.currentUserId()
    if (userId === null || userId === captureState.captureOwner()) return session
    return { ...session, meetingContext: null, activeBackendSessionId: null }
  }

  const captureState = makeCaptureStateWrapper(manager, (session) => {
    health.observeCaptureState(session)
    deps.captureStateSignal.publish(forCurrentUser(session))
  })
  const detector = makeRecallMeetingDetector({ recallSdk, runFork })
  return {
    ...captureState,
    activeWindow,
    bindings,
    health,
    detector,
    currentCaptureSession: (): CaptureSession | null => {
      const session = captureState.currentCaptureSession()
      return session && forCurrentUser(session)
    },
  }
}
