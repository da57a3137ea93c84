import type { IpcChannel } from "./ipc-channel.ts"

type Unsubscribe = () => void
type Listener = (payload: unknown) => void

/**
 * `window.orvoDesktop` in the desktop app's pages. It checks only the names of channels; the receiver decodes payloads.
 */
export interface OrvoDesktop {
  readonly platform: "desktop"
  readonly channels: typeof IpcChannel
  readonly isPackaged: boolean
  readonly appVersion: string
  readonly shellVersion: string
  readonly invoke: (channel: string, payload: unknown) => Promise<unknown>
  readonly on: (channel: string, listener: Listener) => Unsubscribe
  readonly auth: {
    readonly beginLogin: (payload: unknown) => Promise<unknown>
    readonly requestToken: (requestId: string) => Promise<unknown>
    readonly onTokenReady: (listener: Listener) => Unsubscribe
    readonly onSessionStateChanged: (listener: Listener) => Unsubscribe
    readonly onAuthDiagnostic: (listener: Listener) => Unsubscribe
    readonly logout: () => Promise<unknown>
    readonly getSessionState: () => Promise<unknown>
  }
}
