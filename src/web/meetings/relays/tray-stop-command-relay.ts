import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { TrayStopCommandPayload } from "#contract/overlay/tray.ts"
import { type BridgeOverride, useBridgePush, useDesktopBridge } from "#web/desktop/bridge/bridge-hooks.ts"
import type { LeaveTarget } from "../live/in-progress-rows.ts"
import { useInProgressMeetings } from "../live/use-in-progress-meetings.ts"

interface Props extends BridgeOverride {
  readonly onLeaveMeeting: (target: LeaveTarget) => void
}

/** Takes a bot out of its call. The main process stops this computer's own recording by itself. */
export const TrayStopCommandRelay = ({ onLeaveMeeting, bridge }: Props) => {
  const rows = useInProgressMeetings()
  useBridgePush(useDesktopBridge(bridge), IpcChannel.TrayStopCommand, TrayStopCommandPayload, ({ target }) => {
    const { sessionId } = target
    const row = rows.find(({ leaveTarget }) => leaveTarget.kind === "bot" && leaveTarget.sessionId === sessionId)
    if (row) onLeaveMeeting(row.leaveTarget)
    else console.warn("[TrayStopCommandRelay] stop command for unknown session", { sessionId })
  })
  return null
}
