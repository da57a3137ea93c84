import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import type { ChannelRegistry } from "../../platform/channel-registry.ts"
import type { NotificationOverlayManager } from "./notification-overlay-manager.ts"

/** Registers the channels for overlay windows and the call panel. The manager verifies each sender. */
export const registerOverlayIpc = (channels: ChannelRegistry, overlay: NotificationOverlayManager): void => {
  const fromOverlayPage = [
    [IpcChannel.OverlayAction, overlay.handleAction],
    [IpcChannel.OverlayPillDrag, overlay.handlePillDrag],
    [IpcChannel.OverlayPillResize, overlay.resizePillBy],
    [IpcChannel.OverlayInputTransparency, overlay.setToastInputTransparency],
  ] as const
  for (const [channel, handle] of fromOverlayPage) {
    channels.register(channel, ({ senderPageId }, payload) => handle(payload, senderPageId), { refusal: undefined })
  }
  channels.register(IpcChannel.PanelReady, ({ senderPageId }) => {
    overlay.handlePanelReady(senderPageId)
    return {}
  })
  channels.register(IpcChannel.PanelResize, ({ senderPageId }, payload) => {
    overlay.resizePanelBy(payload, senderPageId)
    return {}
  })
}
