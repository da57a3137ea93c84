import { ForceUpgradePayload, toForceUpgradeDetails } from "#contract/backend/force-upgrade.ts"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { raiseForceUpgrade } from "#web/api/client/force-upgrade.ts"
import { useBridgePush, useDesktopBridge } from "../bridge/bridge-hooks.ts"
import { UpdateRequiredScreen } from "./update-required-screen.tsx"
import { useForceUpgradeDetails } from "./use-force-upgrade-details.ts"

/** The main process reports the 426 answers that its own requests get. */
export const useForceUpgradePush = (): void =>
  useBridgePush(useDesktopBridge(), IpcChannel.ForceUpgrade, ForceUpgradePayload, (payload) =>
    raiseForceUpgrade(toForceUpgradeDetails(payload.appVersion, payload)),
  )

export const ForceUpgradeHost = () => {
  useForceUpgradePush()
  return useForceUpgradeDetails() ? <UpdateRequiredScreen /> : null
}
