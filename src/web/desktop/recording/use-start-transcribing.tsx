import { useEffect } from "react"
import { BLOCKED_TITLE, manualStartBlockedContent } from "#contract/capture/start-refusal.ts"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { OpenPermissionSettingsButton } from "../permissions/open-permission-settings-button.tsx"
import { type DesktopRecording, useDesktopRecording } from "./use-desktop-recording.ts"

/** Shows a toast for each start that was refused. */
export const useStartRefusalToasts = (recording: DesktopRecording): void => {
  const { permissionBlocked, clearPermissionBlocked, startError, clearStartError } = recording
  const { showToast } = useGlobalToast()
  useEffect(() => {
    if (permissionBlocked) {
      showToast({
        variant: "error",
        title: BLOCKED_TITLE,
        description: manualStartBlockedContent("permission_missing", permissionBlocked)?.body,
        action: <OpenPermissionSettingsButton permission={permissionBlocked} />,
        duration: Infinity,
      })
      clearPermissionBlocked()
    } else if (startError) {
      showToast({ variant: "error", title: BLOCKED_TITLE, description: startError })
      clearStartError()
    }
  }, [permissionBlocked, clearPermissionBlocked, startError, clearStartError, showToast])
}

export const useStartTranscribing = () => {
  const recording = useDesktopRecording()
  useStartRefusalToasts(recording)
  return { startTranscribing: recording.startTranscribing, isStarting: recording.isStarting }
}
