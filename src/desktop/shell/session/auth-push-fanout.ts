import type { SendToPage } from "#contract/bridge/channel-schemas.ts"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import {
  type AuthTokenReadyPayload,
  type SessionStateChangedPayload,
  sessionStatePushPayload,
} from "#contract/session/session-state.ts"

export interface AuthPushFanoutDeps {
  readonly sendToMainWindow: SendToPage
  readonly sendToPanel: SendToPage
  readonly isMainWindowOpen: () => boolean
  readonly isPanelOpen: () => boolean
}

/** Every push goes to both pages; each picks its own tokens by the request id. */
export const makeAuthPushFanout = (deps: AuthPushFanoutDeps) => {
  const sendToBoth: SendToPage = (...push) => {
    deps.sendToMainWindow(...push)
    deps.sendToPanel(...push)
  }
  return {
    pushTokenReady: (answer: AuthTokenReadyPayload): void => sendToBoth(IpcChannel.AuthTokenReady, answer),
    pushSessionState: (change: SessionStateChangedPayload): void =>
      sendToBoth(IpcChannel.SessionStateChanged, sessionStatePushPayload(change)),
    reachesRenderer: (): boolean => deps.isMainWindowOpen() || deps.isPanelOpen(),
  }
}
