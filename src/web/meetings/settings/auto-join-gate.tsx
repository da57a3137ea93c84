import { Link as RouterLink, useLocation } from "@tanstack/react-router"
import type { ReactNode } from "react"
import { Link } from "#design-system/controls/link.tsx"
import { FieldNote } from "#design-system/fields/field-note.tsx"
import { FailureNotice } from "#design-system/status/failure-notice.tsx"
import { Spinner } from "#design-system/status/spinner.tsx"
import { isSettingsPath } from "#web/api/account/settings-path.ts"
import { useCalendarConnectionStatus } from "#web/connectors/calendar/use-calendar-connection-status.ts"
import { useSettingsSectionHost } from "#web/settings/section-host.ts"
import { CONNECTORS_SECTION } from "#web/settings/section-ids.ts"
import { useAutoJoinPreference } from "../preferences/use-auto-join-preference.ts"

const ConnectCalendarNote = () => {
  const { selectSection } = useSettingsSectionHost()
  // Closing the dialog goes back one entry, and a second settings URL there would open it again.
  const replace = useLocation({ select: ({ pathname }) => isSettingsPath(pathname) })
  return (
    <FieldNote>
      Connect your calendar to enable auto-join.{" "}
      {/* The URL may name that section already, and then the navigation alone changes nothing. */}
      <Link asChild onClick={() => selectSection?.(CONNECTORS_SECTION)}>
        <RouterLink to="/settings" search={{ tab: CONNECTORS_SECTION }} replace={replace}>
          Go to Connectors
        </RouterLink>
      </Link>
    </FieldNote>
  )
}

/** Shows the auto-join controls once a calendar is known to be connected and the stored mode has been read. */
export const AutoJoinGate = ({ children }: { readonly children: ReactNode }) => {
  const calendar = useCalendarConnectionStatus()
  const { isLoading, mode, refresh } = useAutoJoinPreference()
  if (calendar.isInitialLoading || isLoading) return <Spinner size="sm" label="Loading..." />
  if (calendar.statusUnavailable) {
    return <FailureNotice onRetry={calendar.refreshStatus}>Couldn't check your calendar connection.</FailureNotice>
  }
  if (!calendar.isConnected) return <ConnectCalendarNote />
  if (mode === null) return <FailureNotice onRetry={refresh}>Couldn't load your auto-join setting.</FailureNotice>
  return children
}
