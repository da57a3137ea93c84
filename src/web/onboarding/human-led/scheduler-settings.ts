import { parseUrlSafely } from "#contract/common/url.ts"
import { runtimeSetting } from "#web/base/runtime-configuration.ts"

const DEFAULT_SCHEDULER_URL = "https://meetings.hubspot.com/orvo/onboarding"

/** The scheduling service's main domain, and the one of its static files. */
export const SCHEDULER_DOMAINS = ["hubspot.com", "hsappstatic.net"]
export const SCHEDULER_MEETINGS_HOST = "meetings.hubspot.com"

/** Serves the pages where an appointment is cancelled. */
export const SCHEDULER_APP_HOST = runtimeSetting("ONBOARDING_SCHEDULER_APP_HOST") || "app.hubspot.com"

export const SCHEDULER_SCRIPT_URL =
  runtimeSetting("ONBOARDING_SCHEDULER_SCRIPT_URL") ||
  "https://static.hsappstatic.net/MeetingsEmbed/ex/MeetingsEmbedCode.js"

const configuredSchedulerUrl = (): string | null => {
  const configured = runtimeSetting("ONBOARDING_SCHEDULER_URL")
  if (configured === "" || parseUrlSafely(configured)) return configured || null
  console.error("[human-led-onboarding] ONBOARDING_SCHEDULER_URL is not a valid URL; the default scheduler is used")
  return null
}

/** The page where an onboarding call is booked. */
export const SCHEDULER_URL = configuredSchedulerUrl() ?? DEFAULT_SCHEDULER_URL

export interface BookingIdentity {
  readonly firstName: string
  readonly lastName: string
  readonly email: string
}

/** The form of the embedded page comes filled in. */
export const schedulerEmbedUrl = (identity: BookingIdentity): string => {
  const url = new URL(SCHEDULER_URL)
  url.searchParams.set("embed", "true")
  for (const [key, value] of Object.entries(identity)) if (value) url.searchParams.set(key, value)
  return url.href
}
