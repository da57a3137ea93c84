import { PracticeDeletions } from "#web/onboarding/desktop/practice/practice-deletions.ts"
import { TrayFeedRelay } from "#web/meetings/relays/tray-feed-relay.ts"
import { RecordingUnavailableNotice } from "#web/desktop/notices/recording-unavailable-notice.tsx"
import { CallEndedRelay } from "#web/desktop/relays/call-ended-relay.ts"
import { DesktopFlagsRelay } from "#web/desktop/relays/desktop-flags-relay.ts"
import { DesktopThemeRelay } from "#web/desktop/relays/desktop-theme-relay.ts"
import { RecordingConfigRelay } from "#web/desktop/relays/recording-config-relay.ts"

/** Keeps the main process in step with the signed-in user's settings and calls, and deletes their practice calls. */
export const SignedInHosts = () => (
  <>
    <RecordingUnavailableNotice />
    <RecordingConfigRelay />
    <TrayFeedRelay />
    <DesktopFlagsRelay />
    <CallEndedRelay />
    <DesktopThemeRelay />
    <PracticeDeletions />
  </>
)
