import { ToastAction } from "#design-system/toasts/toast.tsx"
import { useActiveMeeting } from "../live/use-active-meeting.ts"

export const OPEN_RECORDING_LABEL = "Open recording"

interface Props {
  readonly onOpen: (threadId: string, sessionId: string) => void
}

/** A toast's action. It reads the active meeting itself, which may not be known yet when the toast appears. */
export const OpenRecordingButton = ({ onOpen }: Props) => {
  const { activeMeeting } = useActiveMeeting()
  return (
    <ToastAction
      altText={OPEN_RECORDING_LABEL}
      disabled={activeMeeting?.status !== "active"}
      onClick={() => activeMeeting && onOpen(activeMeeting.threadId, activeMeeting.sourceSessionId)}
    >
      {OPEN_RECORDING_LABEL}
    </ToastAction>
  )
}
