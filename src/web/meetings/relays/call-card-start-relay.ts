import { useEffect } from "react"
import { CallCardStartCommandPayload, type CallCardStartKind } from "#contract/overlay/call-card.ts"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { type BridgeOverride, tellDesktop, useBridgePush, useDesktopBridge } from "#web/desktop/bridge/bridge-hooks.ts"
import type { MeetingInfo } from "../actions/meeting-info.ts"

interface Props extends BridgeOverride {
  readonly onStart: (meeting: MeetingInfo, kind: CallCardStartKind) => void
}

/** The main process holds a card's start back until this relay has announced itself. */
export const CallCardStartRelay = ({ onStart, bridge: override }: Props) => {
  const bridge = useDesktopBridge(override)
  useBridgePush(
    bridge,
    IpcChannel.CallCardStartCommand,
    CallCardStartCommandPayload,
    ({ calendarEventId, kind, ...meeting }) => onStart({ id: calendarEventId, ...meeting }, kind),
  )
  useEffect(() => {
    tellDesktop(bridge, IpcChannel.CallCardStartSubscriber, { mounted: true })
    return () => tellDesktop(bridge, IpcChannel.CallCardStartSubscriber, { mounted: false })
  }, [bridge])
  return null
}
