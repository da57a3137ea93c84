import { integrationErrorReason } from "#web/api/account/integration-error-reason.ts"
import type { CalendarProvider } from "#web/api/calendar/calendar-provider.ts"
import { errorTagOf } from "#web/base/error-tag.ts"
import { taggedErrorMessage } from "#web/base/tagged-error-message.ts"
import { calendarIntegrationName } from "./calendar-integrations.ts"

export const GOOGLE_START_FAILED_TEXT = "Unable to start Google sign-in. Please try again."
export const GOOGLE_STORAGE_FAILED_TEXT = "Unable to start Google sign-in. Check your browser's storage settings."
export const GOOGLE_DISCONNECT_FAILED_TEXT = "Couldn't disconnect Google Calendar. Please try again."
export const OUTLOOK_START_FAILED_TEXT = "Unable to start Outlook Calendar sign-in. Please try again."
export const OUTLOOK_DISCONNECT_FAILED_TEXT = "Couldn't disconnect Outlook Calendar. Please try again."
export const WATCH_SETUP_FAILED_TEXT =
  "Unable to set up live calendar tracking. Your calendar is connected but changes won't sync automatically."

// The errors whose own message is written for the user.
const GOOGLE_START_ERROR_TAGS = ["ConnectionFailed", "CalendarAlreadyConnected"]
const GOOGLE_COMPLETE_ERROR_TAGS = [...GOOGLE_START_ERROR_TAGS, "WatchSetupFailed"]
const MICROSOFT_REFUSAL_TAGS = ["CalendarAlreadyConnected", "MicrosoftConnectionNotOffered"]
const MICROSOFT_START_ERROR_TAGS = [
  ...MICROSOFT_REFUSAL_TAGS,
  "MicrosoftConnectionFailed",
  "MicrosoftConnectInProgress",
  "MicrosoftConnectRateLimited",
]

const hasTagIn = (error: unknown, tags: ReadonlyArray<string>): boolean => tags.includes(errorTagOf(error) ?? "")

export const googleStartErrorText = (error: unknown): string =>
  taggedErrorMessage(error, [...GOOGLE_START_ERROR_TAGS, "PkceError"]) ?? GOOGLE_START_FAILED_TEXT

export const googleCompleteErrorText = (error: unknown): string =>
  taggedErrorMessage(error, GOOGLE_COMPLETE_ERROR_TAGS) ?? "Please try again."

export type MicrosoftFailureReason = "calendar_refused" | "connect_failed"

export interface MicrosoftFailure {
  readonly message: string
  /** Null for a failed disconnect. */
  readonly reason: MicrosoftFailureReason | null
}

export const toMicrosoftStartFailure = (error: unknown): MicrosoftFailure => ({
  message: taggedErrorMessage(error, MICROSOFT_START_ERROR_TAGS) ?? OUTLOOK_START_FAILED_TEXT,
  reason: hasTagIn(error, MICROSOFT_REFUSAL_TAGS) ? "calendar_refused" : "connect_failed",
})

export interface CalendarFailure {
  readonly provider: CalendarProvider
  readonly message: string
  readonly microsoftReason: MicrosoftFailureReason | null
}

interface FailureFacts {
  readonly lastTarget: CalendarProvider | null
  readonly googleError: string | null
  readonly microsoftError: string | null
  readonly microsoftReason: MicrosoftFailureReason | null
}

/** The failure of the calendar that was tried last: the other one's is out of date. */
export const pickCalendarFailure = (facts: FailureFacts): CalendarFailure | null => {
  const { googleError, lastTarget, microsoftError, microsoftReason } = facts
  if (microsoftError && lastTarget !== "google-calendar") {
    return { provider: "microsoft-outlook", message: microsoftError, microsoftReason }
  }
  if (googleError && lastTarget !== "microsoft-outlook") {
    return { provider: "google-calendar", message: googleError, microsoftReason: null }
  }
  return null
}

export const calendarFailureProperties = ({ message, microsoftReason, provider }: CalendarFailure) => ({
  integration: calendarIntegrationName(provider),
  reason: provider === "microsoft-outlook" ? (microsoftReason ?? "connect_failed") : integrationErrorReason(message),
})
