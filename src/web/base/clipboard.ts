import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { orvoDesktop } from "./desktop.ts"

/** The desktop app's pages may not touch the clipboard themselves, so there the main process writes it. */
export const copyToClipboard = (text: string, onSuccess?: () => void, onFailure?: () => void): void => {
  if (text === "") return
  const desktop = orvoDesktop()
  // Async, so that a page without a clipboard (no https) fails like one that refuses.
  const write = async () =>
    desktop ? desktop.invoke(IpcChannel.ClipboardWrite, { text }) : navigator.clipboard.writeText(text)
  write().then(
    () => onSuccess?.(),
    (error: unknown) => {
      console.warn(desktop ? "Desktop clipboard write failed" : "Clipboard API write failed", error)
      onFailure?.()
    },
  )
}
