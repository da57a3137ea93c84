import { useEffect } from "react"
import { ALL_PERMISSION_KINDS } from "#contract/capture/permission-descriptors.ts"
import type { PermissionSnapshot, PermissionStatus } from "#contract/capture/permissions.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { DESKTOP_EVENTS } from "#web/base/analytics/desktop-events.ts"
import { useDesktopBridge } from "../bridge/bridge-hooks.ts"
import { watchPermissions } from "../permissions/use-os-permissions.ts"

export const permissionTransitionEvent = (previous: PermissionStatus, next: PermissionStatus): string | null => {
  if (previous === next) return null
  if (next === "granted") return DESKTOP_EVENTS.PermissionGranted
  if (previous === "granted") return DESKTOP_EVENTS.PermissionRevoked
  return next === "denied" ? DESKTOP_EVENTS.PermissionDenied : null
}

const trackChanges = (previous: PermissionSnapshot, next: PermissionSnapshot): void => {
  for (const kind of ALL_PERMISSION_KINDS) {
    const event = permissionTransitionEvent(previous[kind], next[kind])
    if (event) getAnalytics().trackEvent(event, { permission_type: kind })
  }
}

export const PermissionTelemetryRelay = () => {
  const bridge = useDesktopBridge()
  useEffect(() => {
    let baseline: PermissionSnapshot | null = null
    return watchPermissions(bridge, (snapshot) => {
      if (baseline) trackChanges(baseline, snapshot)
      baseline = snapshot
    })
  }, [bridge])
  return null
}
