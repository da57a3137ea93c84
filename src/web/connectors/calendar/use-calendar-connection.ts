/*
 * Joins the Google and Microsoft connections into one calendar with a single connect, a single
 * disconnect and a single error. The shared status says which provider is held and which may be
 * connected, and the actions pass on to the matching hook. Both provider hooks keep their own
 * failures, so the last target used is remembered to pick the one to show. The status is spread
 * into the result, so callers get provider, offered and the rest from here too.
 */
import { useState } from "react"
import type { CalendarProvider } from "#web/api/calendar/calendar-provider.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { pickCalendarFailure } from "./calendar-failures.ts"
import { calendarIntegrationName, GOOGLE_CALENDAR_INTEGRATION } from "./calendar-integrations.ts"
import { useGoogleCalendarConnection } from "./google/use-google-calendar-connection.ts"
import { NO_GUIDANCE, resolveApprovalGuidance } from "./outlook/outlook-guidance.ts"
import { useMicrosoftCalendarConnection } from "./outlook/use-microsoft-calendar-connection.ts"
import { useCalendarConnectionStatus } from "./use-calendar-connection-status.ts"

/** The user's one calendar, whichever it is, with what connects and disconnects it. */
export const useCalendarConnection = () => {
  const status = useCalendarConnectionStatus()
  const { connectTarget, offered, provider } = status
  const google = useGoogleCalendarConnection()
  // Takes the same switch as the status hook, so both read the same atom and agree on whether
  // Microsoft is asked at all.
  const microsoft = useMicrosoftCalendarConnection({ enabled: status.microsoftStatusEnabled })
  // Null until the first action. It is local state, so an action in one view doesn't decide which
  // failure another view shows.
  const [lastTarget, setLastTarget] = useState<CalendarProvider | null>(null)

  const failure = pickCalendarFailure({
    lastTarget,
    googleError: google.actionError,
    microsoftError: microsoft.actionError,
    microsoftReason: microsoft.actionFailureReason,
  })

  // Guidance on approval is worked out only while Outlook is offered; otherwise an old denied
  // attempt could still put a notice before someone who can't connect Outlook.
  return {
    ...status,
    google,
    microsoft,
    outlookGuidance: offered.includes("microsoft-outlook") ? resolveApprovalGuidance(microsoft) : NO_GUIDANCE,
    isLoading: status.isInitialLoading || google.isLoading || microsoft.isLoading,
    isConnecting: google.connectingIntegration !== null || microsoft.isConnecting,
    error: failure?.message ?? null,
    failedProvider: failure?.provider ?? null,
    microsoftFailureReason: failure?.microsoftReason ?? null,

    /** Call it in the click itself, which may open a popup. */
    connect: (target: CalendarProvider | null = connectTarget): void => {
      // The default applies only when the argument is left out. An explicit null, or a provider
      // that isn't offered, does nothing and leaves no event behind.
      if (target === null || !offered.includes(target)) return
      setLastTarget(target)
      // Counts the intent to connect: the event goes out before the request, whatever comes of it.
      getAnalytics().trackEvent("calendar.oauth.initiated", { integration: calendarIntegrationName(target) })
      // Called in the same turn as the click, with nothing awaited before it, since browsers may
      // block a popup that opens later.
      void (target === "microsoft-outlook" ? microsoft.connect() : google.connect(GOOGLE_CALENDAR_INTEGRATION))
    },

    disconnect: (): Promise<void> => {
      // Or an earlier attempt at the other calendar would hide this one's failure.
      setLastTarget(provider)
      // With no provider held, the call goes to Google.
      return provider === "microsoft-outlook" ? microsoft.disconnect() : google.disconnect()
    },
  }
}
