import { PromptDispatchRelay } from "#web/companion/actions/prompt-dispatch-relay.ts"
import { ExternalLinkConfirmHost } from "#web/desktop/links/external-link-confirm-host.tsx"
import { useDeepLinkNavigation } from "#web/desktop/links/use-deep-link-navigation.ts"
import { DesktopTelemetryRelay } from "#web/desktop/relays/desktop-telemetry-relay.ts"
import { PermissionTelemetryRelay } from "#web/desktop/relays/permission-telemetry-relay.ts"
import { useAppAuthenticatedTelemetry } from "#web/desktop/session/use-app-authenticated-telemetry.ts"
import { useAuthDiagnosticsRelay } from "#web/desktop/session/use-auth-diagnostics-relay.ts"
import { useDesktopLaunchTelemetry } from "#web/desktop/session/use-desktop-launch-telemetry.ts"
import { useSessionStateRelay } from "#web/desktop/session/use-session-state-relay.ts"
import { ForceUpgradeHost } from "#web/desktop/updates/force-upgrade-host.tsx"
import { UpdateNoticesHost } from "#web/desktop/updates/update-notices-host.tsx"
import { useLeaveSettingsAfter } from "#web/settings/settings-modal-state.ts"

/** The background hosts of every page of the desktop app, signed in or not. */
export const PageHosts = ({ isPanel }: { readonly isPanel: boolean }) => {
  useDeepLinkNavigation(useLeaveSettingsAfter())
  useAuthDiagnosticsRelay()
  useAppAuthenticatedTelemetry()
  // Called after the two above: it requests the session state, and the main process then flushes its queued
  // diagnostics.
  useSessionStateRelay()
  useDesktopLaunchTelemetry()
  return (
    <>
      {!isPanel && <ForceUpgradeHost />}
      {!isPanel && <UpdateNoticesHost />}
      <PermissionTelemetryRelay />
      <DesktopTelemetryRelay />
      <PromptDispatchRelay />
      <ExternalLinkConfirmHost />
    </>
  )
}
