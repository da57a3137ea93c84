import { isLoopbackUrl } from "../hosts.ts"
import type { Backend } from "../services.ts"

export const AUTHORIZE_PATH = "/connectors/authorize"
export const ADMIN_CONSENT_PATH = "/connectors/admin-consent"

export const callbackUrl = (origin: string, provider: string): string =>
  `${origin}/auth/data-sources/${provider}/callback`

/**
 * The consent page's origin and the redirect URI of an OAuth flow that starts at `pageUrl`. An ordinary browser can't
 * resolve the local host names, so for a page on the loopback address both are on that address.
 */
export const roundTripFrom = (backend: Backend["Service"], pageUrl: string | undefined, provider: string) =>
  pageUrl && isLoopbackUrl(pageUrl)
    ? { issuer: backend.loopbackTlsOrigin, redirectUri: callbackUrl(new URL(pageUrl).origin, provider) }
    : { issuer: backend.consentOrigin, redirectUri: callbackUrl(backend.appOrigin, provider) }

export const consentUrl = (issuer: string, path: string, state: string): string =>
  `${issuer}${path}?${new URLSearchParams({ state }).toString()}`
