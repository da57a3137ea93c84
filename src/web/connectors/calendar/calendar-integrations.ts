import {
  type CalendarIntegration,
  GOOGLE_INTEGRATION_SCOPES,
  MICROSOFT_INTEGRATION_SCOPES,
} from "#web/api/calendar/calendar-integration.ts"
import type { CalendarProvider } from "#web/api/calendar/calendar-provider.ts"

export const GOOGLE_CALENDAR_INTEGRATION = {
  name: "google-calendar",
  scopes: GOOGLE_INTEGRATION_SCOPES["google-calendar"],
} as const satisfies CalendarIntegration

export const MICROSOFT_CALENDAR_INTEGRATION = {
  name: "microsoft-calendar",
  scopes: MICROSOFT_INTEGRATION_SCOPES["microsoft-calendar"],
} as const satisfies CalendarIntegration

/** The name under which the backend and analytics know a calendar. */
export const calendarIntegrationName = (provider: CalendarProvider) =>
  provider === "microsoft-outlook" ? MICROSOFT_CALENDAR_INTEGRATION.name : GOOGLE_CALENDAR_INTEGRATION.name
