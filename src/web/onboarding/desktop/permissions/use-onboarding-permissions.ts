import { useEffect, useRef, useState } from "react"
import {
  descriptorFor,
  launchGatePermissionsFor,
  permissionOrderFor,
  platformUsesOsPrompts,
} from "#contract/capture/permission-descriptors.ts"
import type { PermissionKind } from "#contract/capture/permissions.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { DESKTOP_EVENTS } from "#web/base/analytics/desktop-events.ts"
import { useOsPermissions } from "#web/desktop/permissions/use-os-permissions.ts"
import { useAppReturn } from "../use-app-return.ts"
import { takeNewGrants } from "./pending-grants.ts"

const useGrantReports = ({ platform, snapshot }: ReturnType<typeof useOsPermissions>): void => {
  const reported = useRef(new Set<PermissionKind>())
  useEffect(() => {
    if (!snapshot || !platform) return
    for (const kind of takeNewGrants(snapshot, permissionOrderFor(platform))) {
      if (reported.current.has(kind)) continue
      reported.current.add(kind)
      getAnalytics().trackEvent(DESKTOP_EVENTS.OnboardingPermissionGranted, { permission_type: kind })
    }
  }, [snapshot, platform])
}

/** What the permissions screen shows for each permission, and what its buttons do. */
export const useOnboardingPermissions = () => {
  const permissions = useOsPermissions()
  const { clearRelaunchBlocked, isGranted, platform, relaunchBlocked, snapshot } = permissions
  const [accessibilitySettingsOpened, setAccessibilitySettingsOpened] = useState(false)
  const [hasActedOnScreen, setHasActedOnScreen] = useState(false)
  const [hasReturned, setHasReturned] = useState(false)
  useGrantReports(permissions)
  useAppReturn(() => {
    setHasReturned(true)
    clearRelaunchBlocked()
  })

  const isSettingsOnly = (kind: PermissionKind) =>
    platform !== null && kind !== "accessibility" && descriptorFor(kind, platform).grantMethod === "system-settings"
  const isDenied = (kind: PermissionKind) =>
    kind !== "accessibility" && (snapshot?.[kind] === "denied" || snapshot?.[kind] === "restricted")

  const screenGateOpen = isGranted("microphone") && (isGranted("accessibility") || accessibilitySettingsOpened)
  const allConfirmed = platform !== null && permissions.allGranted(launchGatePermissionsFor(platform))
  // macOS lets the app record the screen only from its next start on, and can't say that this is all that is missing.
  const showFinishRestart =
    screenGateOpen &&
    (isGranted("screen_recording") || hasActedOnScreen) &&
    !allConfirmed &&
    hasReturned &&
    !relaunchBlocked

  const hasOfferedRestart = useRef(false)
  useEffect(() => {
    if (!showFinishRestart || hasOfferedRestart.current) return
    hasOfferedRestart.current = true
    getAnalytics().trackEvent(DESKTOP_EVENTS.RestartCtaShown)
  }, [showFinishRestart])

  return {
    visibleKinds: platform ? permissionOrderFor(platform) : [],
    osPromptsForPermissions: platform !== null && platformUsesOsPrompts(platform),
    grantsOnlyViaSettings: isSettingsOnly,
    isConfirmed: isGranted,
    isDenied,
    isUndetermined: (kind: PermissionKind) => isSettingsOnly(kind) && snapshot?.[kind] === "not_determined",
    accessibilitySettingsOpened,
    screenGateOpen,
    allConfirmed,
    relaunchBlocked,
    showFinishRestart,

    actOn: (kind: PermissionKind): void => {
      setHasReturned(false)
      if (kind === "screen_recording") setHasActedOnScreen(true)
      if (kind === "accessibility") setAccessibilitySettingsOpened(true)
      const needsSettings = kind === "accessibility" || isDenied(kind) || isSettingsOnly(kind)
      if (needsSettings) permissions.openSettings(kind)
      else permissions.request(kind)
    },

    relaunchApp: (): void => {
      getAnalytics().trackEvent(DESKTOP_EVENTS.RestartCtaClicked)
      void permissions.relaunchApp()
    },
  }
}

export type OnboardingPermissions = ReturnType<typeof useOnboardingPermissions>
