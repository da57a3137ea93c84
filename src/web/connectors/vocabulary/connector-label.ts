import { connectorProviderLabel } from "#web/api/connectors/connector-provider.ts"

const CALENDAR_LABELS: ReadonlyMap<string, string> = new Map([
  ["google-calendar", "Google Calendar"],
  ["microsoft-outlook", "Outlook Calendar"],
  ["calendar", "Calendar"],
])

/** The name of a connector or a calendar, without loading any logo. */
export const connectorLabel = (id: string): string => CALENDAR_LABELS.get(id) ?? connectorProviderLabel(id)
