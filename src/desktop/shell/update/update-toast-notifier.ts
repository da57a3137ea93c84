import type { SendToPage } from "#contract/bridge/channel-schemas.ts"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import type { UpdateInfo } from "#contract/shell/update.ts"

export type NoticeTrigger = "background" | "manual"

/** Sends the updater's state to the web app, which shows the notices. */
export const makeUpdateToastNotifier = (
  send: SendToPage,
  { onNoticeShown }: { readonly onNoticeShown?: (offeredVersion: string, trigger: NoticeTrigger) => void } = {},
) => ({
  checking: (): void => send(IpcChannel.UpdateChecking, {}),
  downloading: (): void => send(IpcChannel.UpdateDownloading, {}),
  upToDate: (): void => send(IpcChannel.UpdateUpToDate, {}),
  checkFailed: (): void => send(IpcChannel.UpdateCheckFailed, {}),
  checkSettled: (): void => send(IpcChannel.UpdateCheckSettled, {}),
  permissionBlockedChanged: (): void => send(IpcChannel.UpdatePermissionBlockedChanged, {}),
  ready: (info: UpdateInfo): void => send(IpcChannel.UpdateReady, info),
  installFailed: (info: UpdateInfo): void => send(IpcChannel.UpdateInstallFailed, info),
  available: (info: UpdateInfo, trigger: NoticeTrigger): void => {
    send(IpcChannel.UpdateAvailable, info)
    onNoticeShown?.(info.version, trigger)
  },
})
export type UpdateNotifier = ReturnType<typeof makeUpdateToastNotifier>
