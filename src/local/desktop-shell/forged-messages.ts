import { ipcMain } from "./ipc-main.ts"

/** Who a message claims to come from. A `url` of null is a frame that has gone, a `pageId` of null a closed page. */
export interface Sender {
  readonly url: string | null
  readonly pageId: number | null
  /** A frame inside the page, and not the page itself. */
  readonly isEmbedded?: boolean
}

export interface ForgedMessage {
  readonly channel: string
  readonly payload: unknown
  readonly sender: Sender
}

/** Hands the main process a message past every bridge script, as a page that was taken over could. */
export const deliverForged = ({ channel, payload, sender }: ForgedMessage): Promise<unknown> => {
  const event = {
    sender: { id: sender.pageId, isDestroyed: () => sender.pageId === null },
    senderFrame: sender.url === null ? null : { url: sender.url, parent: sender.isEmbedded ? {} : null },
  }
  return ipcMain.invoke(event, channel, [payload])
}
