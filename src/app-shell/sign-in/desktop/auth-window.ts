import type { InvokeChannel } from "#contract/bridge/channel-schemas.ts"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { orvoDesktop } from "#web/base/desktop.ts"

// A sign-in also works if the window keeps its size, so a failure is ignored.
const askWindowTo = (channel: InvokeChannel): void =>
  void orvoDesktop()
    ?.invoke(channel, undefined)
    .catch(() => {})

/** Shrinks the window, so that the system browser with the sign-in page is visible. */
export const compressWindowForAuth = (): void => askWindowTo(IpcChannel.WindowCompressForAuth)

export const restoreWindowAfterAuth = (): void => askWindowTo(IpcChannel.WindowRestoreAfterAuth)
