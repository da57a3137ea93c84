import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { orvoDesktop } from "#web/base/desktop.ts"

// A window that keeps its size spoils no sign-in, so a refusal is ignored.
const askWindowTo = (channel: IpcChannel): void =>
  void orvoDesktop()
    ?.invoke(channel, undefined)
    .catch(() => {})

/** Makes room for the system browser, in which the sign-in takes place. */
export const compressWindowForAuth = (): void => askWindowTo(IpcChannel.WindowCompressForAuth)

export const restoreWindowAfterAuth = (): void => askWindowTo(IpcChannel.WindowRestoreAfterAuth)
