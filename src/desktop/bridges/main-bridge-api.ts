import type { OrvoDesktop } from "#contract/bridge/desktop-bridge.ts"
import { AUTH_CHANNEL_PREFIX, IpcChannel } from "#contract/bridge/ipc-channel.ts"
import type { BridgeMessages } from "./bridge-messages.ts"

const PACKAGED_MARKER = "--orvo-is-packaged="

/** Only the main window gets this argument; every other page counts as packaged. */
export const readPackagedMarker = (argv: ReadonlyArray<string>): boolean =>
  argv.find((text) => text.startsWith(PACKAGED_MARKER))?.endsWith("=true") ?? true

const allChannelNames: ReadonlySet<string> = new Set(Object.values(IpcChannel))

const assertOpenChannel = (channel: string): void => {
  if (!allChannelNames.has(channel)) throw new Error(`Unknown IPC channel: ${channel}`)
  if (channel.startsWith(AUTH_CHANNEL_PREFIX)) {
    throw new Error("Invoking auth channels directly is not allowed. Use named auth functions instead.")
  }
}

export const makeMainBridge = (
  { invoke, listen }: BridgeMessages,
  page: { readonly argv: ReadonlyArray<string>; readonly appVersion: string; readonly shellVersion: string },
): OrvoDesktop => ({
  platform: "desktop",
  channels: IpcChannel,
  isPackaged: readPackagedMarker(page.argv),
  appVersion: page.appVersion || "0.0.0",
  shellVersion: page.shellVersion,
  invoke: (channel, payload) => {
    assertOpenChannel(channel)
    return invoke(channel, payload)
  },
  on: (channel, listener) => {
    assertOpenChannel(channel)
    return listen(channel, listener)
  },
  auth: {
    beginLogin: (payload) => invoke(IpcChannel.AuthBeginLogin, payload),
    requestToken: (requestId) => invoke(IpcChannel.AuthTokenRequest, { requestId }),
    onTokenReady: (listener) => listen(IpcChannel.AuthTokenReady, listener),
    onSessionStateChanged: (listener) => listen(IpcChannel.SessionStateChanged, listener),
    onAuthDiagnostic: (listener) => listen(IpcChannel.AuthDiagnostic, listener),
    logout: () => invoke(IpcChannel.AuthLogout, {}),
    getSessionState: () => invoke(IpcChannel.AuthSessionStateGet, {}),
  },
})
