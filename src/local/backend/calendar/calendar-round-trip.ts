import { randomUUID } from "node:crypto"
import { consentUrl, roundTripFrom } from "../connectors/consent-urls.ts"
import type { Backend } from "../services.ts"
import { MINUTE_MS } from "../time.ts"

export const FLOW_LIFE_MS = 10 * MINUTE_MS

export const CONSENT_PATHS = { google: "/calendars/google", microsoft: "/calendars/microsoft" } as const

/** The state ends with the origin to which the callback page passes the result on. */
export const calendarState = (origin: string): string => `${randomUUID()}|${origin}`

/** The consent page's URL and the redirect URI of an OAuth flow that starts at `origin`. */
export const calendarRoundTrip = (backend: Backend["Service"], origin: string, vendor: keyof typeof CONSENT_PATHS) => {
  const { issuer, redirectUri } = roundTripFrom(backend, origin, vendor)
  return {
    redirectUri: new URL(`/auth/${vendor}/callback`, redirectUri).href,
    authUrlFor: (state: string) => consentUrl(issuer, CONSENT_PATHS[vendor], state),
  }
}
