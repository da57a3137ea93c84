import { ipcRenderer } from "electron"
import type { BridgeMessages } from "./bridge-messages.ts"

export const shellMessages: BridgeMessages = {
  invoke: (channel, payload) => ipcRenderer.invoke(channel, payload),
  listen: (channel, listener) => {
    // The page gets the payload alone: the shell's event would hand it the whole message port.
    const forward = (_event: unknown, payload: unknown) => listener(payload)
    ipcRenderer.on(channel, forward)
    return () => void ipcRenderer.removeListener(channel, forward)
  },
}
