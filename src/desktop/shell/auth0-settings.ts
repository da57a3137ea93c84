import { Schema } from "effect"

/** A bare host name, or empty. It is inserted into URLs and content security policies, so nothing else is accepted. */
export const TrustedAuthDomain = Schema.String.check(Schema.isPattern(/^[a-z0-9.-]*$/)).pipe(
  Schema.brand("TrustedAuthDomain"),
)
export type TrustedAuthDomain = typeof TrustedAuthDomain.Type

export const UNCONFIGURED_AUTH_DOMAIN = TrustedAuthDomain.make("")
export const MISSING_AUTH0_CLIENT_ID = "MISSING_AUTH0_CLIENT_ID"
export const MISSING_AUTH0_AUDIENCE = "MISSING_AUTH0_AUDIENCE"

/** This build has no usable sign-in configuration. */
export class NoAuth0ConfigError extends Schema.TaggedError<NoAuth0ConfigError>()("NoAuth0ConfigError", {}) {}

export interface Auth0Settings {
  readonly auth0Domain: TrustedAuthDomain
  readonly auth0ClientId: string
  readonly auth0Audience: string
}

export const normalizeAuthDomain = (value: string): TrustedAuthDomain => {
  const domain = value.trim().toLowerCase()
  return Schema.is(TrustedAuthDomain)(domain) ? domain : UNCONFIGURED_AUTH_DOMAIN
}

export type AuthDomainResolution =
  | { readonly ok: true; readonly value: TrustedAuthDomain }
  | { readonly ok: false; readonly reason: string }

/** An empty setting is valid and means that sign-in isn't configured; a malformed one is an error. */
export const resolveShippableAuthDomain = (raw: string): AuthDomainResolution => {
  const value = normalizeAuthDomain(raw)
  return value === UNCONFIGURED_AUTH_DOMAIN && raw.trim() !== ""
    ? { ok: false, reason: "ORVO_AUTH0_DOMAIN is not a bare hostname (got a malformed value)" }
    : { ok: true, value }
}

export interface Auth0ConfigValidity {
  readonly missing: ReadonlyArray<"domain" | "client-id" | "audience">
  readonly malformedDomainReason: string | null
}

const isUnset = (value: string, placeholder: string): boolean => value.trim() === "" || value === placeholder

export const evaluateAuth0ConfigValidity = (
  { auth0Audience, auth0ClientId, auth0Domain }: Auth0Settings,
  domainCoercionReason: string | null,
): Auth0ConfigValidity => {
  const missing: Array<Auth0ConfigValidity["missing"][number]> = []
  if (auth0Domain === UNCONFIGURED_AUTH_DOMAIN && domainCoercionReason === null) missing.push("domain")
  if (isUnset(auth0ClientId, MISSING_AUTH0_CLIENT_ID)) missing.push("client-id")
  if (isUnset(auth0Audience, MISSING_AUTH0_AUDIENCE)) missing.push("audience")
  return { missing, malformedDomainReason: domainCoercionReason }
}

/** A malformed domain counts as missing here. */
export const isAuth0ConfigValid = (config: Auth0Settings): boolean =>
  evaluateAuth0ConfigValidity(config, null).missing.length === 0
