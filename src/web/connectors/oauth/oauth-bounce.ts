import { OAUTH_STATE_SEPARATOR } from "#web/api/connectors/data-source-connect.ts"
import { runtimeSetting } from "#web/base/runtime-configuration.ts"

export const DESKTOP_APP_ORIGIN = "orvo://desktop"

export const decodeBase64Url = (text: string, fallback = ""): string => {
  try {
    const bytes = atob(text.replaceAll("-", "+").replaceAll("_", "/"))
    return new TextDecoder().decode(Uint8Array.from(bytes, (byte) => byte.charCodeAt(0)))
  } catch {
    return fallback // It comes from the URL, where anybody can write anything.
  }
}

/** The origin that started the flow; empty when the state names none. */
export const originFromState = (state: string): string => decodeBase64Url(state.split(OAUTH_STATE_SEPARATOR)[1] ?? "")

const appOriginPattern = (): RegExp => {
  const domain = runtimeSetting("APP_DOMAIN")
  return domain ? new RegExp(`^https://(?:[a-z0-9-]+\\.)*(?:app|dev)\\.${domain.replaceAll(".", "\\.")}$`) : /^$/
}

export type OAuthBounce =
  | { readonly kind: "same-origin" }
  | { readonly kind: "bounce"; readonly url: string; readonly isDesktop: boolean }
  | { readonly kind: "reject" }

interface BounceRequest {
  readonly encodedOrigin: string | null
  readonly currentOrigin: string
  /** Without a leading slash. */
  readonly callbackRoute: string
  readonly desktopCallbackRoute?: string
  readonly forwardParams: URLSearchParams
  readonly logLabel: string
  readonly logAnnotations?: Readonly<Record<string, unknown>>
}

/** Providers return to one fixed origin. A flow that began in the desktop app or on another origin is passed on. */
export const resolveOAuthBounce = (request: BounceRequest): OAuthBounce => {
  const { callbackRoute, desktopCallbackRoute = callbackRoute, encodedOrigin } = request
  const query = request.forwardParams.toString()
  if (!encodedOrigin || encodedOrigin === request.currentOrigin) return { kind: "same-origin" }
  if (encodedOrigin === DESKTOP_APP_ORIGIN) {
    return { kind: "bounce", url: `orvo://${desktopCallbackRoute}?${query}`, isDesktop: true }
  }
  if (appOriginPattern().test(encodedOrigin)) {
    return { kind: "bounce", url: `${encodedOrigin}/${callbackRoute}?${query}`, isDesktop: false }
  }
  console.warn(`${request.logLabel}: refused bounce to non-allowlisted origin`, {
    ...request.logAnnotations,
    encodedOrigin,
  })
  return { kind: "reject" }
}

export const isAllowedBounceTarget = (url: URL): boolean =>
  url.protocol === "orvo:" || (url.protocol === "https:" && appOriginPattern().test(url.origin))

/** False when the target was refused. */
export const followOAuthBounce = ({ url }: { readonly url: string }, logLabel: string): boolean => {
  const target = URL.parse(url)
  if (target && isAllowedBounceTarget(target)) {
    window.location.replace(url)
    return true
  }
  console.warn(`${logLabel}: refused to follow a bounce off the allowlist`, {
    targetOrigin: target?.origin ?? "unparseable",
  })
  return false
}
