/*
 * Fills the forced upgrade layer with a message, a download link and, in managed-install mode, a
 * button that installs from within the app. It also reports the forced upgrade over the bridge and
 * asks for an update check, and follows progress through the shared update state.
 * updateRequiredStatus condenses that state into the text and busy look of the install button.
 */
import { Effect } from "effect"
import { useEffect, useRef } from "react"
import { EmptyPayload } from "#contract/common/field-kinds.ts"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { Button } from "#design-system/controls/button.tsx"
import { DEFAULT_DOWNLOAD_URL, FORCE_UPGRADE_DEFAULT_MESSAGE } from "#web/api/client/force-upgrade.ts"
import type { DesktopBridgeClient } from "#web/base/desktop-bridge-client.ts"
import { type BridgeOverride, useDesktopBridge } from "../bridge/bridge-hooks.ts"
import { IconBadge } from "../notices/icon-badge.tsx"
import { ForceUpgradeLayer } from "./force-upgrade-layer.tsx"
import { type UpdateRequiredStatus, updateRequiredStatus, updateRequiredStatusText } from "./update-required-status.ts"
import { useForceUpgradeDetails } from "./use-force-upgrade-details.ts"
import { useUpdateState } from "./use-update-state.ts"

/** The 426 may have reached only this page, and the updater behaves differently during a forced upgrade. */
export const useForceUpgradeMainSync = (bridge: DesktopBridgeClient): void => {
  const hasSynced = useRef(false)
  useEffect(() => {
    // An unavailable bridge leaves the ref false, so the sync can still run once one becomes
    // available. After that, a changed bridge doesn't send it again.
    if (!bridge.isAvailable || hasSynced.current) return
    hasSynced.current = true
    const report = bridge.invoke(IpcChannel.ForceUpgradeReport, {}, EmptyPayload)
    const check = bridge.invoke(IpcChannel.UpdateCheckNow, {}, EmptyPayload)
    // The check runs after the report has succeeded, so a failed report skips it. Either failure
    // ends as a console warning.
    Effect.runPromise(Effect.andThen(report, check)).catch((error: unknown) =>
      console.warn("force-upgrade main sync failed", { error }),
    )
  }, [bridge])
}

interface InstallProps {
  readonly status: UpdateRequiredStatus
  readonly onInstall: () => void
}

const InAppInstall = ({ status, onInstall }: InstallProps) => {
  // Null for idle and in-flight, which then show just the button.
  const text = updateRequiredStatusText(status)
  const isInFlight = status.kind === "in-flight"
  return (
    <>
      {text && <output className="type-helper mb-1 text-balance">{text}</output>}
      <Button type="button" variant="outline" className="h-10 min-w-64" disabled={isInFlight} onClick={onInstall}>
        {isInFlight ? "Downloading update…" : "Install now"}
      </Button>
    </>
  )
}

export const UpdateRequiredScreen = ({ bridge: override }: BridgeOverride) => {
  const bridge = useDesktopBridge(override)
  const details = useForceUpgradeDetails()
  const { view, mode, managedInstall, managedInstalling, managedInstallBlocked } = useUpdateState(bridge)
  useForceUpgradeMainSync(bridge)
  // The message and link have defaults, so the layer is complete even without details. The in-app
  // button waits for mode, which is null until the updater has answered.
  return (
    <ForceUpgradeLayer
      title="Update required"
      icon={<IconBadge large icon="ph:arrow-circle-down" tone="info" />}
      message={details?.message ?? FORCE_UPGRADE_DEFAULT_MESSAGE}
      cta={{ href: details?.updateUrl ?? DEFAULT_DOWNLOAD_URL, label: "Download the latest version" }}
    >
      {mode === "managed-install" && (
        <InAppInstall
          status={updateRequiredStatus(view, managedInstalling, managedInstallBlocked)}
          onInstall={() => managedInstall("forced_upgrade_screen")}
        />
      )}
    </ForceUpgradeLayer>
  )
}
