/*
 * Binds the shared calendar pane to the Google connection hook. The pane shows a connection
 * attempt as running from the click until an exchange outcome appears that wasn't there at the
 * click. For that it compares the hook's shared outcome, by identity, with the one it remembered
 * when the user clicked.
 */
import { useState } from "react"
import { GOOGLE_CALENDAR_DISPLAY } from "../calendar-display.ts"
import { GOOGLE_CALENDAR_INTEGRATION } from "../calendar-integrations.ts"
import { calendarConnectButtonLabel } from "../calendar-pane-rules.ts"
import { CalendarPane } from "../calendar-pane.tsx"
import { useGoogleCalendarConnection } from "./use-google-calendar-connection.ts"

export const GoogleCalendarPane = () => {
  const google = useGoogleCalendarConnection()
  const { completionOutcome } = google
  // As on the card: a grant without the calendar's scope is no connection.
  const connection = google.integrationConnection(GOOGLE_CALENDAR_INTEGRATION.name)
  const [outcomeAtClick, setOutcomeAtClick] = useState(completionOutcome)
  // Say the last exchange left outcome A. A click remembers A, so A still counts as connecting, as
  // does the null while the new exchange runs; outcome B then ends it, even if
  // `connectingIntegration` is still set.
  const isConnecting =
    google.connectingIntegration !== null && (completionOutcome === null || completionOutcome === outcomeAtClick)

  return (
    <CalendarPane
      display={GOOGLE_CALENDAR_DISPLAY}
      connection={connection}
      description={
        connection === "unavailable"
          ? "Couldn't load your Google Calendar connection."
          : "Connect Google Calendar so Orvo can view your schedule and create meetings."
      }
      connectLabel={calendarConnectButtonLabel(isConnecting, connection !== "not_connected", "none")}
      isLoading={google.isLoading}
      isConnecting={isConnecting}
      actionError={google.actionError}
      onConnect={() => {
        setOutcomeAtClick(completionOutcome)
        void google.connect(GOOGLE_CALENDAR_INTEGRATION)
      }}
      onDisconnect={() => void google.disconnect()}
      onRetry={google.refresh}
    />
  )
}
