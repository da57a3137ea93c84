import { FeatureFlagProvider } from "../flags/feature-flag-provider.tsx"
import { AppShell } from "../frame/app-shell.tsx"

/** What stands around every signed-in screen but the call panel and the terms page. */
export const AuthenticatedShell = () => (
  <FeatureFlagProvider>
    <AppShell />
  </FeatureFlagProvider>
)
