import { isDesktopApp } from "#web/base/client-identity.ts"
import { useDesktopSettings } from "../settings/use-desktop-settings.ts"
import { useDesktopRecordingEnabled } from "./recording-flags.ts"
import { useCaptureState } from "./use-capture-state.ts"

/** Whether this machine could start to transcribe a call now. */
export const useNotetakerAvailability = () => {
  const recordingMode = useDesktopSettings().settings?.recordingMode ?? null
  const { captureStateKnown, captureStopping, recording } = useCaptureState()
  const recordingEnabled = useDesktopRecordingEnabled()
  const isNotetaker = recordingMode === "notetaker"
  return {
    available: isDesktopApp() && isNotetaker && captureStateKnown && !recording.active && recordingEnabled,
    captureActive: recording.active,
    captureStateKnown,
    capturePaused: recording.paused,
    captureStopping,
    captureBackendSessionId: recording.backendSessionId,
    recordingMode,
    isNotetaker,
  }
}
