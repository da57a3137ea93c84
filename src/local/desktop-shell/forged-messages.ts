import { ipcMain } from "./ipc-main.ts"

/** The claimed sender of a message. `url` is null for a frame that no longer exists, `pageId` for a closed page. */
export interface Sender {
  readonly url: string | null
  readonly pageId: number | null
  /** Whether the sender is a frame inside the page instead of the page itself. */
  readonly isEmbedded?: boolean
}

export interface ForgedMessage {
  readonly channel: string
  readonly payload: unknown
  readonly sender: Sender
}

/** Sends the main process an IPC message without going through a bridge script, as a compromised page could. */
export const deliverForged = ({ channel, payload, sender }: ForgedMessage): Promise<unknown> => {
  const event = {
    sender: { id: sender.pageId, isDestroyed: () => sender.pageId === null },
    senderFrame: sender.url === null ? null : { url: sender.url, parent: sender.isEmbedded ? {} : null },
  }
  return ipcMain.invoke(event, channel, [payload])
}
