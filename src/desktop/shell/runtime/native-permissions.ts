import { Effect } from "effect"
import type { Platform } from "#contract/capture/permissions.ts"
import { loadNativePermissionsAddon, type PermissionsAddon } from "../../capture/native/permissions-addon.ts"
import type { RunFork } from "../../common/run-fork.ts"

/**
 * Only macOS has the native module. Without it, the reported permission status may be wrong, so its absence is logged.
 */
export const loadNativePermissions = (platform: Platform, runFork: RunFork): PermissionsAddon => {
  const { addon, isNative } = loadNativePermissionsAddon(platform)
  if (platform === "darwin" && !isNative) {
    runFork(
      Effect.logError(
        "Native permissions addon failed to load — screen_recording status is simulated (inert fallback); real TCC state is unknown",
      ),
    )
  }
  return addon
}
