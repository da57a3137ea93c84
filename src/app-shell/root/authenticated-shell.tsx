import { isDesktopApp } from "#web/base/client-identity.ts"
import { PracticeCallPortProvider } from "#web/threads/practice/practice-call-port-provider.tsx"
import { DesktopSignedInHosts } from "./hosts-on-demand.tsx"
import { FeatureFlagProvider } from "../flags/feature-flag-provider.tsx"
import { AppShell } from "../frame/app-shell.tsx"
import { TermsGate } from "../terms/terms-gate.tsx"

const Shell = () => (
  <FeatureFlagProvider>
    <DesktopSignedInHosts />
    <PracticeCallPortProvider>
      <AppShell />
    </PracticeCallPortProvider>
  </FeatureFlagProvider>
)

/** What stands around every signed-in screen but the call panel and the terms page. */
export const AuthenticatedShell = () =>
  isDesktopApp() ? (
    <Shell />
  ) : (
    <TermsGate>
      <Shell />
    </TermsGate>
  )
