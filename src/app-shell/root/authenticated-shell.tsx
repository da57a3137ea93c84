import { Outlet } from "@tanstack/react-router"
import { FeatureFlagProvider } from "../flags/feature-flag-provider.tsx"

/** What stands around every signed-in screen but the call panel and the terms page. */
export const AuthenticatedShell = () => (
  <FeatureFlagProvider>
    <Outlet />
  </FeatureFlagProvider>
)
