import { Effect } from "effect"
import { isBenignStopOfNothing } from "#contract/capture/capture-errors.ts"
import type { CaptureSession, CaptureSessionState } from "#contract/capture/capture-session.ts"
import { BotSessionId } from "#contract/common/identifiers.ts"
import { logDebug } from "../../common/log-lines.ts"
import { RecordOwner } from "../../shell/backend/record-owner.ts"
import type { AudioCaptureManager } from "../sdk/audio-capture-manager.ts"

/** The capture manager, with every change of its state published: the windows, the pill and the tray live by that. */
export const makeCaptureStateWrapper = (manager: AudioCaptureManager, publish: (session: CaptureSession) => void) => {
  let lastSession: CaptureSession | null = null
  /** The recording with which the live capture began; a resume goes on under another id. */
  let firstRecordingId: string | null = null
  let owner: string | null = null

  const keep = (session: CaptureSession): CaptureSession => {
    lastSession = session
    publish(session)
    return session
  }

  /** The manager never learns the backend session's id, so its copies come without it. */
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
    startCapture: (meetingContext) =>
      Effect.flatMap(manager.startCapture(meetingContext), (session) =>
        RecordOwner.useSync((userId) => {
          owner = userId
          firstRecordingId = session.id
          return keep(session)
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
    /** Who started the latest capture. One that refuses to stop may outlast the orchestrator's record of that. */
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
