import { ipcMain } from "electron"
import type { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import type { InvokeEvent } from "../shell/renderer-frames.ts"

/** Where a service registers the one handler of a channel that pages invoke. */
export interface ChannelRegistry {
  readonly register: (channel: IpcChannel, handler: (event: InvokeEvent, payload: unknown) => unknown) => void
}

export const channelRegistry: ChannelRegistry = {
  register: (channel, handler) =>
    ipcMain.handle(channel, ({ sender, senderFrame }, payload: unknown) =>
      handler({ senderFrame, senderPageId: sender.isDestroyed() ? null : sender.id }, payload),
    ),
}
