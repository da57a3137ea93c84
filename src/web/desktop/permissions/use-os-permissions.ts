import { Effect } from "effect"
import { useEffect, useMemo, useState } from "react"
import { EmptyPayload } from "#contract/common/field-kinds.ts"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { ALL_GRANTED_SNAPSHOT, allGranted } from "#contract/capture/permission-descriptors.ts"
import {
  AppRelaunchResponse,
  type PermissionKind,
  PermissionSeed,
  PermissionSnapshot,
  type Platform,
} from "#contract/capture/permissions.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { DESKTOP_EVENTS } from "#web/base/analytics/desktop-events.ts"
import { type DesktopBridgeClient, runBridgeInvoke } from "#web/base/desktop-bridge-client.ts"
import { useDesktopBridge } from "../bridge/bridge-hooks.ts"

/**
 * Gives the current snapshot and then every change, until the returned function is called. An answer that arrives after
 * a push is the older of the two and is passed over; when the question fails, the first push stands in for it.
 */
export const watchPermissions = (
  bridge: DesktopBridgeClient,
  onSnapshot: (snapshot: PermissionSnapshot) => void,
  onPlatform?: (platform: Platform) => void,
): (() => void) => {
  let wasPushed = false
  const unsubscribe = bridge.on(IpcChannel.PermissionStateChanged, PermissionSnapshot, (snapshot) => {
    wasPushed = true
    onSnapshot(snapshot)
  })
  const cancel = Effect.runCallback(
    Effect.map(bridge.invoke(IpcChannel.PermissionGetSnapshot, {}, PermissionSeed), ({ snapshot, platform }) => {
      if (!wasPushed) onSnapshot(snapshot)
      onPlatform?.(platform)
    }),
  )
  return () => {
    unsubscribe()
    cancel()
  }
}

const makeActions = (bridge: DesktopBridgeClient, setRelaunchBlocked: (isBlocked: boolean) => void) => ({
  request: (permission: PermissionKind) =>
    runBridgeInvoke(bridge.invoke(IpcChannel.PermissionRequest, { permission }, EmptyPayload)),

  openSettings: (permission: PermissionKind) =>
    runBridgeInvoke(bridge.invoke(IpcChannel.PermissionOpenSettings, { permission }, EmptyPayload)),

  relaunchApp: async (): Promise<void> => {
    setRelaunchBlocked(false)
    // An app that is restarting may be gone before it answers.
    const answer = await Effect.runPromise(
      Effect.orElseSucceed(bridge.invoke(IpcChannel.AppRelaunch, {}, AppRelaunchResponse), () => null),
    )
    if (answer?.status !== "recording-active") return
    setRelaunchBlocked(true)
    getAnalytics().trackEvent(DESKTOP_EVENTS.RestartBlockedByRecording, { trigger: "app_relaunch" })
  },

  clearRelaunchBlocked: () => setRelaunchBlocked(false),
})

/** In the desktop app nothing counts as granted until the main process has said so; in a browser everything does. */
export const useOsPermissions = (override?: DesktopBridgeClient) => {
  const bridge = useDesktopBridge(override)
  const [reported, setReported] = useState<PermissionSnapshot | null>(null)
  const [platform, setPlatform] = useState<Platform | null>(null)
  const [relaunchBlocked, setRelaunchBlocked] = useState(false)
  useEffect(() => watchPermissions(bridge, setReported, setPlatform), [bridge])
  const actions = useMemo(() => makeActions(bridge, setRelaunchBlocked), [bridge])

  const snapshot = bridge.isAvailable ? reported : ALL_GRANTED_SNAPSHOT
  return {
    snapshot,
    platform,
    isGranted: (kind: PermissionKind) => snapshot?.[kind] === "granted",
    allGranted: (kinds: ReadonlyArray<PermissionKind>) => snapshot !== null && allGranted(snapshot, kinds),
    relaunchBlocked,
    ...actions,
  }
}
