import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import type {
  UpdateAvailableGetResponse,
  UpdateInstallResponse,
  UpdateManagedInstallResponse,
  UpdatePermissionBlockedResponse,
  UpdateRetryInstallResponse,
} from "#contract/shell/update.ts"
import type { ChannelRegistry } from "../../platform/channel-registry.ts"
import type { AutoUpdaterHook, InstallControls } from "./auto-updater-hook.ts"
import type { UpdaterSession } from "./updater-session.ts"

interface UpdateControls extends InstallControls {
  readonly requestUpdateCheck: () => void
}

export const makeUpdateInstallHandler =
  (deps: UpdateControls & Pick<AutoUpdaterHook, "isStaged" | "markInstallRequested">) => (): UpdateInstallResponse => {
    if (!deps.isStaged()) {
      deps.requestUpdateCheck()
      return { status: "check-requested" }
    }
    if (deps.isRecordingActive()) return { status: "recording-active" }
    deps.markInstallRequested()
    deps.installAndRestart()
    return { status: "installing" }
  }

export interface UpdateChannelDependencies extends UpdateControls {
  readonly channels: ChannelRegistry
  /** Absent in a build that doesn't update itself; the three channels that install have no handler then. */
  readonly updater: AutoUpdaterHook | undefined
  readonly session: Pick<UpdaterSession, "armForceUpgradeSuppression" | "onAvailabilityPull">
}

export const registerUpdateChannels = ({
  channels,
  session,
  updater,
  ...controls
}: UpdateChannelDependencies): void => {
  if (updater) {
    channels.register(IpcChannel.UpdateInstall, makeUpdateInstallHandler({ ...updater, ...controls }))
    channels.register(IpcChannel.UpdateRetryInstall, (): UpdateRetryInstallResponse => ({
      status: updater.retryInstall() ? "retrying" : "unavailable",
    }))
    channels.register(IpcChannel.UpdateManagedInstall, (): UpdateManagedInstallResponse => ({
      status: updater.managedInstall(controls),
    }))
  }
  channels.register(IpcChannel.UpdatePermissionBlocked, (): UpdatePermissionBlockedResponse => ({
    blocked: updater?.isUpdatePermissionBlocked() ?? false,
  }))
  channels.register(IpcChannel.UpdateAvailableGet, (): UpdateAvailableGetResponse => {
    if (!updater) return { mode: null, version: null, stagedVersion: null }
    const { mode } = updater
    const version = updater.activeNoticeVersion()
    session.onAvailabilityPull({ mode, activeNoticeVersion: version })
    return { mode, version, stagedVersion: updater.stagedVersion() }
  })
  channels.register(IpcChannel.ForceUpgradeReport, () => {
    session.armForceUpgradeSuppression()
    return {}
  })
  channels.register(IpcChannel.UpdateCheckNow, () => {
    controls.requestUpdateCheck()
    return {}
  })
}
