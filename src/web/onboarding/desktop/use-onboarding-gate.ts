import { useCallback, useState } from "react"
import { allPermissionsGranted } from "#contract/capture/permission-descriptors.ts"
import { isDesktopApp } from "#web/base/client-identity.ts"
import { useDelayedFlag } from "#web/base/use-delayed-flag.ts"
import { useOsPermissions } from "#web/desktop/permissions/use-os-permissions.ts"
import { useDesktopSettings } from "#web/desktop/settings/use-desktop-settings.ts"

export interface GateDecision {
  readonly show: boolean
  /** The user has been through onboarding, and has only lost a permission since. */
  readonly permissionsOnly: boolean
}

interface GateFacts {
  readonly isDesktop: boolean
  readonly onboardingAckAt: string | null
  readonly onboardingCompletedAt: string | null
  readonly requiredPermissionsMissing: boolean
}

const MAX_WAIT_MS = 5000

const NOTHING_DUE: GateDecision = { show: false, permissionsOnly: false }
const PERMISSIONS_DUE: GateDecision = { show: true, permissionsOnly: true }

export const decideOnboardingGate = (facts: GateFacts): GateDecision => {
  if (!facts.isDesktop) return NOTHING_DUE
  if (facts.onboardingAckAt === null || facts.onboardingCompletedAt === null) {
    return { show: true, permissionsOnly: false }
  }
  return facts.requiredPermissionsMissing ? PERMISSIONS_DUE : NOTHING_DUE
}

/**
 * Decides once, because onboarding itself changes the inputs. Only a permission that is lost later reopens the gate. If
 * the gate is still open then, it reopens as soon as the onboarding has ended.
 */
export const useOnboardingGate = (onboardingCompletedAt: string | null) => {
  const { settings } = useDesktopSettings()
  const { snapshot } = useOsPermissions()

  const isMissing = snapshot !== null && !allPermissionsGranted(snapshot)
  const [decision, setDecision] = useState<GateDecision | null>(null)
  /** The gate has already asked for what is missing, and stays closed once it is dismissed. */
  const [hasAsked, setHasAsked] = useState(false)

  if (decision === null && settings && snapshot) {
    setDecision(
      decideOnboardingGate({
        isDesktop: isDesktopApp(),
        onboardingAckAt: settings.onboardingAckAt,
        onboardingCompletedAt,
        requiredPermissionsMissing: isMissing,
      }),
    )
    setHasAsked(isMissing)
  }
  if (!isMissing && hasAsked) setHasAsked(false)
  if (isMissing && !hasAsked && decision?.show === false) {
    setHasAsked(true)
    setDecision(PERMISSIONS_DUE)
  }

  // A new user waits for the decision instead of seeing an empty app for a moment, but not for good.
  const isUndecided = decision === null && onboardingCompletedAt === null
  const hasWaited = useDelayedFlag(isUndecided, MAX_WAIT_MS)

  return {
    isLoading: decision === null,
    isAwaited: isUndecided && !hasWaited,
    showOnboarding: decision?.show ?? false,
    permissionsOnly: decision?.permissionsOnly ?? false,
    dismiss: useCallback(() => setDecision(NOTHING_DUE), []),
  }
}
