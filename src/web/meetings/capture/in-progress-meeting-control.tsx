import { useCaptureState } from "#web/desktop/recording/use-capture-state.ts"
import type { InProgressRowView, LeaveTarget } from "../live/in-progress-rows.ts"
import { type CaptureVariant, RemovingStatus } from "./capture-chip.tsx"
import { CaptureIndicator } from "./capture-indicator.tsx"

interface Props {
  readonly row: Pick<InProgressRowView, "leaveTarget" | "liveSessionId" | "liveThreadId">
  readonly isLeaving: boolean
  readonly onLeaveMeeting: (target: LeaveTarget) => void
  readonly variant?: CaptureVariant | undefined
}

/** The capture control of a meeting row whose call is in progress. */
export const InProgressMeetingControl = ({ row, isLeaving, onLeaveMeeting, variant = "default" }: Props) => {
  const { leaveTarget, liveSessionId, liveThreadId } = row
  const { backendSessionId, paused } = useCaptureState().recording
  const isRecordedHere = backendSessionId === liveSessionId
  if (isLeaving) return <RemovingStatus variant={variant} />
  const attendance =
    leaveTarget.kind === "desktop-capture"
      ? ({
          mode: "notetaker",
          state: isRecordedHere && paused ? "paused" : "transcribing",
          levelSource: { kind: "desktop" },
        } as const)
      : ({ mode: "participant", state: "onCall", levelSource: { kind: "activity", sessionId: liveSessionId } } as const)
  return (
    <CaptureIndicator
      {...attendance}
      isRecordedHere={isRecordedHere}
      onCallActionsEnabled={false}
      threadId={liveThreadId ?? liveSessionId}
      variant={variant}
      onAddOrvoToCall={() => {}}
      onStop={() => onLeaveMeeting(leaveTarget)}
    />
  )
}
