/*
 * Draws the calendar buttons of the setup step in one of three forms: a busy button while a
 * calendar from sign-in is awaited, a single disabled button when no provider is offered, or a
 * button for each provider offered. The wait is kept here, while the status and the connecting
 * come from the caller's calendar.
 */
import { useEffect, useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { Spinner } from "#design-system/status/spinner.tsx"
import { useCalendarImportOwed } from "#web/base/auth/calendar-consent.ts"
import type { useCalendarIntegration } from "#web/connectors/calendar/use-calendar-integration.ts"
import { ConnectorIcon } from "#web/connectors/vocabulary/connector-icon.tsx"
import { connectorLabel } from "#web/connectors/vocabulary/connector-label.ts"

const CALENDAR_CHECK_WAIT_MS = 10_000

/** A calendar granted at sign-in is still being imported. After the wait, the user is asked to connect one anyway. */
const useImportAwaited = (): boolean => {
  const isOwed = useCalendarImportOwed()
  const [isWaitOver, setWaitOver] = useState(false)
  useEffect(() => {
    if (!isOwed) return
    // The cleanup drops the timer when the import is no longer owed or the step is left.
    const timer = setTimeout(() => setWaitOver(true), CALENDAR_CHECK_WAIT_MS)
    return () => clearTimeout(timer)
  }, [isOwed])
  return isOwed && !isWaitOver
}

interface Props {
  readonly calendar: ReturnType<typeof useCalendarIntegration>
  readonly onBeforeConnect: () => void
}

export const ConnectCalendarButtons = ({ calendar, onBeforeConnect }: Props) => {
  const { connect, isConnecting, isInitialLoading, offered, statusUnavailable } = calendar
  const isImportAwaited = useImportAwaited()
  // An unavailable status ends the display of waiting at once, and the code below shows disabled
  // buttons instead.
  if (isImportAwaited && !statusUnavailable) {
    return (
      <Button variant="outline" className="self-start" disabled aria-busy>
        <Spinner size="sm" />
        Checking your calendar
      </Button>
    )
  }
  if (offered.length === 0) {
    return (
      <Button variant="outline" className="self-start" disabled>
        Connect calendar
      </Button>
    )
  }
  return (
    <div className="flex flex-wrap gap-2">
      {offered.map((provider) => (
        <Button
          key={provider}
          variant="outline"
          disabled={isConnecting || isInitialLoading || statusUnavailable}
          onClick={() => {
            // This must come first: connecting may leave the page, and the wizard saves its
            // progress here.
            onBeforeConnect()
            connect(provider)
          }}
        >
          <ConnectorIcon provider={provider} />
          Connect {connectorLabel(provider)}
        </Button>
      ))}
    </div>
  )
}
