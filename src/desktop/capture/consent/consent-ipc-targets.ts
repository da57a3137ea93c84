import type { SendToPage } from "#contract/bridge/channel-schemas.ts"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import type { ConsentBannerSetPayload } from "#contract/capture/recording-control.ts"

export interface ConsentBanner {
  readonly setBannerVisible: (visible: boolean) => void
}

/** Sends a message to the page in the main window. Without a main window, the message is dropped. */
export interface RendererPush {
  readonly send: SendToPage
}

export const makeConsentIpcTargets = (rendererPush: RendererPush): { readonly banner: ConsentBanner } => ({
  banner: {
    setBannerVisible: (visible) =>
      rendererPush.send(IpcChannel.ConsentBannerSet, { visible } satisfies ConsentBannerSetPayload),
  },
})
