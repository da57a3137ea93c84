import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { useFlagsLoading } from "#web/base/flags/use-feature-flag.ts"
import { useDesktopBridge, useTellOnChange } from "../bridge/bridge-hooks.ts"
import {
  useCaptureStartRecoveryFlag,
  useOnCallActionsEnabled,
  useRawMediaTeamsMeetSetupFlag,
} from "../recording/recording-flags.ts"

/** Nothing is sent while flags load: they read as defaults then, not as the user's values. */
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
