import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { useFlagsLoading } from "#web/base/flags/use-feature-flag.ts"
import { useDesktopBridge, useTellOnChange } from "../bridge/bridge-hooks.ts"
import {
  useCaptureStartRecoveryFlag,
  useOnCallActionsEnabled,
  useRawMediaTeamsMeetSetupFlag,
} from "../recording/recording-flags.ts"

/** While flags load they read as their defaults, which the main process must not take for the user's. */
export const DesktopFlagsRelay = () => {
  const flags = {
    onCallActionsEnabled: useOnCallActionsEnabled(),
    rawMediaTeamsMeetSetupEnabled: useRawMediaTeamsMeetSetupFlag(),
    captureStartRecoveryEnabled: useCaptureStartRecoveryFlag(),
  }
  const hasLoaded = useFlagsLoading() === false
  useTellOnChange(useDesktopBridge(), IpcChannel.DesktopFlagsChanged, hasLoaded ? flags : null)
  return null
}
