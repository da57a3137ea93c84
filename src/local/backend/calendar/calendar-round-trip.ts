import { randomUUID } from "node:crypto"
import { consentUrl, roundTripFrom } from "../connectors/consent-urls.ts"
import type { Backend } from "../services.ts"
import { MINUTE_MS } from "../time.ts"

export const FLOW_LIFE_MS = 10 * MINUTE_MS

export const CONSENT_PATHS = { google: "/calendars/google", microsoft: "/calendars/microsoft" } as const

/** The callback page reads from the state which origin it must hand the result to. */
export const calendarState = (origin: string): string => `${randomUUID()}|${origin}`

/** Where a round trip that starts at `origin` is decided and where it returns. */
export const calendarRoundTrip = (backend: Backend["Service"], origin: string, vendor: keyof typeof CONSENT_PATHS) => {
  const { issuer, redirectUri } = roundTripFrom(backend, origin, vendor)
  return {
    redirectUri: new URL(`/auth/${vendor}/callback`, redirectUri).href,
    authUrlFor: (state: string) => consentUrl(issuer, CONSENT_PATHS[vendor], state),
  }
}
