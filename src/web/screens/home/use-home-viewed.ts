import { useEffect } from "react"
import { getAnalytics } from "#web/base/analytics/analytics.ts"

export const useHomeViewed = (isOnboardingComplete: boolean): void =>
  useEffect(() => {
    if (isOnboardingComplete) getAnalytics().trackEvent("app_shell.home.viewed")
  }, [isOnboardingComplete])
