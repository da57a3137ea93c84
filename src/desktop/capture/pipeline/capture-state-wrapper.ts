import { Effect } from "effect"
import { isBenignStopOfNothing } from "#contract/capture/capture-errors.ts"
import type { CaptureSession, CaptureSessionState } from "#contract/capture/capture-session.ts"
import { BotSessionId } from "#contract/common/identifiers.ts"
import { logDebug } from "../../common/log-lines.ts"
import { RecordOwner } from "../../shell/backend/record-owner.ts"
import type { AudioCaptureManager } from "../sdk/audio-capture-manager.ts"

/** Wraps the capture manager and publishes every change of its state to the windows, the pill and the tray. */
export const makeCaptureStateWrapper = (manager: AudioCaptureManager, publish: (session: CaptureSession) => void) => {
  let lastSession: CaptureSession | null = null
  /** The id of the call's first recording. After a pause or an interruption, it goes on under another id. */
  let firstRecordingId: string | null = null
  let owner: string | null = null

  const keep = (session: CaptureSession): CaptureSession => {
    lastSession = session
    publish(session)
    return session
  }

  /** Adds the backend session's id, which the manager doesn't know. */
  const keepContinued = (session: CaptureSession): CaptureSession => {
    const activeBackendSessionId = lastSession?.activeBackendSessionId
    return keep(activeBackendSessionId === undefined ? session : { ...session, activeBackendSessionId })
  }

  const publishAs = (state: CaptureSessionState): void => {
    const session = lastSession
    if (state === "stopped") lastSession = null
    if (session !== null) publish({ ...session, state })
  }

  const audio: AudioCaptureManager = {
    ...manager,
    startCapture: (meetingContext, continued) =>
      Effect.flatMap(manager.startCapture(meetingContext, continued), (session) =>
        RecordOwner.useSync((userId) => {
          owner = userId
          if (!continued) firstRecordingId = session.id
          const sessionId = continued?.backendSessionId
          return keep(sessionId ? { ...session, activeBackendSessionId: BotSessionId.make(sessionId) } : session)
        }),
      ),
    stopCapture: Effect.sync(() => publishAs("stopping")).pipe(
      Effect.andThen(manager.stopCapture),
      Effect.tap(() => Effect.sync(() => publishAs("stopped"))),
      Effect.tapError((error) => Effect.sync(() => publishAs(isBenignStopOfNothing(error) ? "stopped" : "capturing"))),
    ),
    pauseCapture: Effect.map(manager.pauseCapture, keepContinued),
    resumeCapture: Effect.map(manager.resumeCapture, keepContinued),
    onUnexpectedStop: (callback) =>
      manager.onUnexpectedStop((recordingId) => {
        publishAs("stopped")
        callback(recordingId)
      }),
  }

  return {
    audio,
    currentCaptureSession: (): CaptureSession | null => lastSession,
    /** The user who started the latest capture, known even if it refuses to stop and the orchestrator drops it. */
    captureOwner: (): string | null => owner,
    stampBackendSessionId: (captureId: string, backendSessionId: string): Effect.Effect<void> =>
      Effect.suspend(() => {
        if (lastSession === null || firstRecordingId !== captureId) {
          return logDebug("backend session id discarded; capture no longer active", { captureId, backendSessionId })
        }
        keep({ ...lastSession, activeBackendSessionId: BotSessionId.make(backendSessionId) })
        return Effect.void
      }),
  }
}
export type CaptureStateWrapper = ReturnType<typeof makeCaptureStateWrapper>
