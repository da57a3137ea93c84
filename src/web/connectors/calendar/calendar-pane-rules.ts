import type { ConnectionState } from "./calendar-choice.ts"
import { OUTLOOK_CALENDAR_DISPLAY } from "./calendar-display.ts"

export const outlookCalendarDescription = (
  state: ConnectionState | "loading" | "unavailable",
  account: string | null,
): string => {
  if (state === "unavailable") return "Couldn't load your Outlook Calendar connection."
  if (state === "connected" && account) return `Connected as ${account}`
  return OUTLOOK_CALENDAR_DISPLAY.helperText
}

export const calendarConnectButtonLabel = (
  isConnecting: boolean,
  needsReauth: boolean,
  approval: "none" | "waiting" | "approved" | "blocked",
): string => {
  if (isConnecting) return "Connecting…"
  if (needsReauth) return "Reconnect"
  return approval === "waiting" || approval === "blocked" ? "Try again" : "Connect"
}
