import type { Backend } from "../services.ts"

export const AUTHORIZE_PATH = "/connectors/authorize"
export const ADMIN_CONSENT_PATH = "/connectors/admin-consent"

export const callbackUrl = (origin: string, provider: string): string =>
  `${origin}/auth/data-sources/${provider}/callback`

/**
 * Where a round trip that starts at `pageUrl` is decided and where it returns. An ordinary browser can't resolve the
 * local host names, so a page on the loopback address gets the backend's TLS port, and is returned to directly.
 */
export const roundTripFrom = (backend: Backend["Service"], pageUrl: string | undefined, provider: string) => {
  const page = URL.parse(pageUrl ?? "")
  return page?.protocol === "http:" && page.hostname === "127.0.0.1"
    ? { issuer: backend.loopbackTlsOrigin, redirectUri: callbackUrl(page.origin, provider) }
    : { issuer: backend.consentOrigin, redirectUri: callbackUrl(backend.appOrigin, provider) }
}

export const consentUrl = (issuer: string, path: string, state: string): string =>
  `${issuer}${path}?${new URLSearchParams({ state }).toString()}`
