import { type OrvoOverlay, orvoOverlayChannels as channels } from "#contract/bridge/overlay-bridge.ts"
import type { BridgeMessages } from "./bridge-messages.ts"

const overlayInboundChannels: ReadonlySet<string> = new Set([
  channels.OverlayShow,
  channels.OverlayDismiss,
  channels.OverlayPillShow,
  channels.OverlayPillLevel,
  channels.OverlayPillSpeaker,
])

const overlayOutboundChannels: ReadonlySet<string> = new Set([
  channels.OverlayAction,
  channels.OverlayPillDrag,
  channels.OverlayPillResize,
  channels.OverlayInputTransparency,
])

const assertInboundChannel = (channel: string): void => {
  if (!overlayInboundChannels.has(channel)) throw new Error(`Overlay window may not listen on IPC channel: ${channel}`)
}

const assertOutboundChannel = (channel: string): void => {
  if (!overlayOutboundChannels.has(channel)) throw new Error(`Overlay window may not invoke IPC channel: ${channel}`)
}

export const makeOverlayBridge = ({ invoke, listen }: BridgeMessages): OrvoOverlay => ({
  platform: "overlay",
  channels,
  on: (channel, listener) => {
    assertInboundChannel(channel)
    return listen(channel, listener)
  },
  invoke: (channel, payload) => {
    assertOutboundChannel(channel)
    return invoke(channel, payload)
  },
})
