import { ipcRenderer } from "electron"
import type { BridgeMessages } from "./bridge-messages.ts"

export const shellMessages: BridgeMessages = {
  invoke: (channel, payload) => ipcRenderer.invoke(channel, payload),
  listen: (channel, listener) => {
    // Only the payload is passed on: Electron's event object would give the page access to `ipcRenderer`.
    const forward = (_event: unknown, payload: unknown) => listener(payload)
    ipcRenderer.on(channel, forward)
    return () => void ipcRenderer.removeListener(channel, forward)
  },
}
