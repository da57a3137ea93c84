import { randomUUID } from "node:crypto"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { SETTINGS_PATH, SETTINGS_SEARCH_KEYS } from "#contract/shell/navigation.ts"
import { decodePanelOpenSettings, type PanelOpenSettingsPayload } from "#contract/overlay/panel.ts"
import type { RunFork } from "../../common/run-fork.ts"
import type { ChannelRegistry } from "../../platform/channel-registry.ts"
import { makeVerifiedSenderDecode, type SenderId } from "../windows/verified-sender-decode.ts"

export interface PanelSettingsBridge {
  readonly open: (payload: unknown, senderId: SenderId) => void
}

/** The request id makes each URL unique, so that a repeated request opens the settings again. */
const settingsPathFor = (request: PanelOpenSettingsPayload, requestId: string): string => {
  const query = new URLSearchParams({ [SETTINGS_SEARCH_KEYS.tab]: request.section })
  if (request.section === "connectors" && request.connector !== undefined) {
    query.set(SETTINGS_SEARCH_KEYS.connector, request.connector)
  }
  query.set(SETTINGS_SEARCH_KEYS.request, requestId)
  return `${SETTINGS_PATH}?${query}`
}

/** Opens the settings in the main window for the call panel, which is too small for them. */
export const makePanelSettingsBridge = (deps: {
  readonly ownsPanelSender: (senderId: SenderId) => boolean
  readonly revealMainWindow: (path: string) => void
  readonly runFork: RunFork
}): PanelSettingsBridge => {
  const verify = makeVerifiedSenderDecode(deps.runFork)
  return {
    open: (payload, senderId) => {
      const request = verify(
        payload,
        senderId,
        deps.ownsPanelSender,
        decodePanelOpenSettings,
        "Rejected panel open-settings: unrecognized sender",
        "Rejected panel open-settings: malformed request",
      )
      if (request) deps.revealMainWindow(settingsPathFor(request, randomUUID()))
    },
  }
}

export const registerPanelSettingsIpc = (channels: ChannelRegistry, bridge: PanelSettingsBridge): void =>
  channels.register(IpcChannel.PanelOpenSettings, ({ senderPageId }, payload) => {
    bridge.open(payload, senderPageId)
    return {}
  })
