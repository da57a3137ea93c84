import { useRef, useSyncExternalStore } from "react"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { subscribeToResize } from "#web/base/layout/use-resizable-width.ts"
import { type BridgeOverride, tellDesktop, useDesktopBridge } from "#web/desktop/bridge/bridge-hooks.ts"
import { DragHandle } from "./drag-handle.tsx"

/** Asks the main process for another height, which it limits to what the screen has room for. */
export const PanelResizeHandle = ({ bridge: override }: BridgeOverride) => {
  const bridge = useDesktopBridge(override)
  const height = useSyncExternalStore(subscribeToResize, () => window.innerHeight)
  const sentPx = useRef(0)
  const resizeTo = (offsetPx: number): void => {
    const dy = offsetPx - sentPx.current
    sentPx.current = offsetPx
    if (dy !== 0) tellDesktop(bridge, IpcChannel.PanelResize, { dy })
  }
  return (
    <DragHandle
      label="Resize call panel"
      value={height}
      max={Math.max(height, window.screen.availHeight)}
      onStart={() => (sentPx.current = 0)}
      onDrag={resizeTo}
    />
  )
}
