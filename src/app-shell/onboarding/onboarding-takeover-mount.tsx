import { useLocation } from "@tanstack/react-router"
import type { ReactNode } from "react"
import { useOnboardingStatus } from "#web/account/use-onboarding-status.ts"
import { isAuthCallbackPath } from "#web/base/app-paths.ts"
import { isDesktopApp } from "#web/base/client-identity.ts"
import { componentOnDemand } from "#web/base/code-on-demand.tsx"
import { reachesRoutedApp } from "#web/onboarding/takeover/onboarding-takeover-mode.ts"
import { WaitingScreen } from "../root/waiting-screen.tsx"

const OnboardingTakeover = componentOnDemand(
  async () => (await import("#web/onboarding/takeover/onboarding-takeover.tsx")).OnboardingTakeover,
  <WaitingScreen label="Loading your onboarding" />,
)

/**
 * In a browser, shows onboarding in place of the routed app until it is finished. Its code loads only for new users.
 */
export const OnboardingTakeoverMount = ({ children }: { readonly children: ReactNode }) => {
  const facts = {
    isOnboardingComplete: useOnboardingStatus().isComplete,
    bypassOnboardingTakeover: useLocation({ select: ({ pathname }) => isAuthCallbackPath(pathname) }),
    isDesktop: isDesktopApp(),
  }
  return reachesRoutedApp(facts) ? children : <OnboardingTakeover {...facts} />
}
