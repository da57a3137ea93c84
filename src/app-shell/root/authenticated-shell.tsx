import { useAtomRefresh } from "@effect/atom-react"
import { currentUserAtom, useCurrentUser } from "#web/account/current-user.ts"
import { isDesktopApp } from "#web/base/client-identity.ts"
import { OnboardingGate } from "#web/onboarding/desktop/desktop-onboarding-gate.tsx"
import { PracticeCallPortProvider } from "#web/threads/practice/practice-call-port-provider.tsx"
import { DesktopSignedInHosts } from "./hosts-on-demand.tsx"
import { FeatureFlagProvider } from "../flags/feature-flag-provider.tsx"
import { AppShell } from "../frame/app-shell.tsx"
import { useAnalyticsIdentity } from "../frame/use-shell-session.ts"
import { TermsGate } from "../terms/terms-gate.tsx"

const Shell = () => {
  const user = useCurrentUser()
  const reloadUser = useAtomRefresh(currentUserAtom)
  useAnalyticsIdentity(user) // Above the onboarding, whose events belong to the user, too.
  return (
    <FeatureFlagProvider>
      <DesktopSignedInHosts />
      <PracticeCallPortProvider>
        <OnboardingGate onboardingCompletedAt={user?.onboardingCompletedAt ?? null} onOnboardingComplete={reloadUser}>
          <AppShell />
        </OnboardingGate>
      </PracticeCallPortProvider>
    </FeatureFlagProvider>
  )
}

/** The shell around every signed-in screen except the call panel and the terms page. */
export const AuthenticatedShell = () =>
  isDesktopApp() ? (
    <Shell />
  ) : (
    <TermsGate>
      <Shell />
    </TermsGate>
  )
