import { IpcChannel } from "./ipc-channel.ts"

/** The only channels that the overlay page may use: five to listen on, four to invoke. */
export const orvoOverlayChannels = {
  OverlayShow: IpcChannel.OverlayShow,
  OverlayDismiss: IpcChannel.OverlayDismiss,
  OverlayPillShow: IpcChannel.OverlayPillShow,
  OverlayPillLevel: IpcChannel.OverlayPillLevel,
  OverlayPillSpeaker: IpcChannel.OverlayPillSpeaker,
  OverlayAction: IpcChannel.OverlayAction,
  OverlayPillDrag: IpcChannel.OverlayPillDrag,
  OverlayPillResize: IpcChannel.OverlayPillResize,
  OverlayInputTransparency: IpcChannel.OverlayInputTransparency,
} as const

/** `window.orvoOverlay` in the pages of the toast and pill windows. It checks only the names of channels. */
export interface OrvoOverlay {
  readonly platform: "overlay"
  readonly channels: typeof orvoOverlayChannels
  /** Returns the unsubscribe function. */
  readonly on: (channel: string, listener: (payload: unknown) => void) => () => void
  readonly invoke: (channel: string, payload: unknown) => Promise<unknown>
}
