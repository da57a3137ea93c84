/*
 * Turns the build's settings into what the renderer is allowed to reach and decides whether the
 * build may start. `resolveRendererHardening` picks the backend origin, builds the policy from it
 * and judges the login settings. Problems in a development build become warnings, while unusable
 * login settings in a packaged build yield a condition that `buildFatalAuthConfigMessage` puts
 * into words for the user.
 */
import { type Auth0ConfigValidity, type Auth0Settings, evaluateAuth0ConfigValidity } from "../auth0-settings.ts"
import { IDENTITY_SHARED_DOMAIN } from "./outside-hosts.ts"
import { buildRendererCsp, inlineScriptCspHashes } from "./renderer-policy.ts"

export interface RendererHardeningInput extends Auth0Settings {
  readonly apiBaseUrl: string
  /**
   * Null unless the configured domain was malformed.
   */
  readonly auth0DomainCoercionReason: string | null
  /**
   * Must be an absolute URL, because the host is parsed from it when it is used.
   */
  readonly fallbackOrigin: string
  readonly isPackagedBuild: boolean
  /**
   * Without it the policy lists no script hashes, so inline scripts don't run.
   */
  readonly indexHtml?: string | undefined
}

export interface RendererHardening {
  /**
   * `appOrigin` keeps a port, `appHost` doesn't.
   */
  readonly rendererOriginConfig: { readonly appOrigin: string; readonly appHost: string; readonly auth0Domain: string }
  readonly rendererCsp: string
  /** The reason why this build must not start, if there is one. */
  readonly fatalAuthConfigCondition: Auth0ConfigValidity | null
}

type Warn = (message: string, context: Record<string, unknown>) => void

const resolveAppOrigin = ({ apiBaseUrl, fallbackOrigin }: RendererHardeningInput, warn: Warn): string => {
  const url = URL.parse(apiBaseUrl)
  if (url?.protocol === "https:" || url?.protocol === "http:") return url.origin
  warn("[desktop] apiBaseUrl has no usable http(s) origin; CSP pinned to the fallback origin", { fallbackOrigin })
  return fallbackOrigin
}

export const resolveRendererHardening = (input: RendererHardeningInput, warn: Warn): RendererHardening => {
  const { auth0Domain, auth0DomainCoercionReason: reason, indexHtml = "", isPackagedBuild } = input
  const appOrigin = resolveAppOrigin(input, warn)
  // A packaged build reports the same problem through `fatalAuthConfigCondition` instead.
  if (reason !== null && !isPackagedBuild) {
    warn(`[desktop] compiled-in Auth0 domain was malformed; enforcement fell back to *.${IDENTITY_SHARED_DOMAIN}`, {
      reason,
    })
  }
  const validity = evaluateAuth0ConfigValidity(input, reason)
  const isUnusable = validity.missing.length > 0 || validity.malformedDomainReason !== null
  return {
    rendererOriginConfig: { appOrigin, appHost: new URL(appOrigin).hostname, auth0Domain },
    rendererCsp: buildRendererCsp({ appOrigin, auth0Domain }, inlineScriptCspHashes(indexHtml)),
    fatalAuthConfigCondition: isPackagedBuild && isUnusable ? validity : null,
  }
}

/**
 * The record type makes the compiler ask for a label when a new kind of missing setting is added.
 */
const missingAuthConfigLabels: Record<Auth0ConfigValidity["missing"][number], string> = {
  domain: "Auth0 domain",
  "client-id": "Auth0 client identifier",
  audience: "Auth0 audience",
}

/**
 * Expects a validity that has a problem; for a sound one it would still return the advice to
 * reinstall. When both problems exist, the malformed domain comes first.
 */
export const buildFatalAuthConfigMessage = ({ malformedDomainReason, missing }: Auth0ConfigValidity): string => {
  const sentences: Array<string> = []
  if (malformedDomainReason !== null) {
    sentences.push(
      `The compiled-in Auth0 domain is malformed (${malformedDomainReason}). This build bypassed the app-secrets gate that every release channel must pass, so it cannot safely log in to a deployed environment.`,
    )
  }
  if (missing.length > 0) {
    const labels = missing.map((name) => missingAuthConfigLabels[name]).join(", ")
    sentences.push(
      `This build has no compiled-in ${labels}, so it cannot log in to a deployed environment.`,
      "Reinstall Orvo from an official release, or if you built it locally, configure app-secrets before packaging.",
    )
  } else {
    sentences.push("Reinstall Orvo from an official release.")
  }
  return sentences.join(" ")
}
