import { useEffect, useState } from "react"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { PanelCommandPayload } from "#contract/overlay/panel.ts"
import { tellDesktop, useBridgePush, useDesktopBridge } from "#web/desktop/bridge/bridge-hooks.ts"

/** The last command of the desktop app to its call panel. Each is a new object, also when it says the same. */
export const usePanelCommand = (): PanelCommandPayload | null => {
  const bridge = useDesktopBridge()
  const [command, setCommand] = useState<PanelCommandPayload | null>(null)
  useBridgePush(bridge, IpcChannel.PanelCommand, PanelCommandPayload, (received) => setCommand({ ...received }))
  // After the subscription: the main process holds commands back until it hears this.
  useEffect(() => tellDesktop(bridge, IpcChannel.PanelReady, {}), [bridge])
  return command
}
