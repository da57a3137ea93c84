import { useRef } from "react"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { type BridgeOverride, tellDesktop, useDesktopBridge } from "#web/desktop/bridge/bridge-hooks.ts"
import { DragHandle } from "./drag-handle.tsx"

/** Asks the main process for another height, which it limits to what the screen has room for. */
export const PanelResizeHandle = ({ bridge: override }: BridgeOverride) => {
  const bridge = useDesktopBridge(override)
  const sentPx = useRef(0)
  const resizeTo = (offsetPx: number): void => {
    const dy = offsetPx - sentPx.current
    sentPx.current = offsetPx
    if (dy !== 0) tellDesktop(bridge, IpcChannel.PanelResize, { dy })
  }
  return <DragHandle label="Resize call panel" onStart={() => (sentPx.current = 0)} onDrag={resizeTo} />
}
