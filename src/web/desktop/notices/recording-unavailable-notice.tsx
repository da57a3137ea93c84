import { useDesktopRecordingFlags } from "../recording/recording-flags.ts"
import { FloatingNotice } from "./floating-notice.tsx"

export const RecordingUnavailableNotice = () => {
  const { recordingEnabled, killSwitchMessage } = useDesktopRecordingFlags()
  if (recordingEnabled) return null
  return (
    <FloatingNotice
      persistent
      ariaLabel="Recording unavailable"
      icon="ph:video-camera-slash"
      tone="warning"
      heading="Recording unavailable"
      description={killSwitchMessage ?? "Recording temporarily unavailable"}
    />
  )
}
