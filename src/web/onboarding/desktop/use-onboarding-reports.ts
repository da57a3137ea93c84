import { useEffect, useEffectEvent, useState } from "react"
import { useCurrentUser } from "#web/account/current-user.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { DESKTOP_EVENTS } from "#web/base/analytics/desktop-events.ts"
import type { OnboardingStep } from "./use-onboarding-steps.ts"

export type OnboardingUserType = "new" | "existing"

/** Tracks the start and each step. Returns the user type at the start, which completing onboarding must not change. */
export const useOnboardingReports = (step: OnboardingStep, permissionsOnly: boolean): OnboardingUserType | null => {
  const user = useCurrentUser()
  const [userType, setUserType] = useState<OnboardingUserType | null>(null)
  if (user && userType === null) setUserType(user.onboardingCompletedAt === null ? "new" : "existing")

  const reportStart = useEffectEvent(() =>
    getAnalytics().trackEvent(DESKTOP_EVENTS.OnboardingStarted, {
      user_type: userType,
      reentry: permissionsOnly ? "permissions_only" : "full",
    }),
  )
  const isUserKnown = userType !== null
  useEffect(() => {
    if (isUserKnown) reportStart()
  }, [isUserKnown])
  useEffect(() => getAnalytics().trackEvent(DESKTOP_EVENTS.OnboardingStepViewed, { step }), [step])
  return userType
}
