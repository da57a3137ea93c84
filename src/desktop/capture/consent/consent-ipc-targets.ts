import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import type { ConsentBannerSetPayload } from "#contract/capture/recording-control.ts"

export interface ConsentBanner {
  readonly setBannerVisible: (visible: boolean) => void
}

/** Sends a message to the page in the main window. Without a main window, the message is dropped. */
export interface RendererPush {
  readonly send: (channel: IpcChannel, payload: unknown) => void
}

export const makeConsentIpcTargets = (rendererPush: RendererPush): { readonly banner: ConsentBanner } => ({
  banner: {
    setBannerVisible: (visible) =>
      rendererPush.send(IpcChannel.ConsentBannerSet, { visible } satisfies ConsentBannerSetPayload),
  },
})
