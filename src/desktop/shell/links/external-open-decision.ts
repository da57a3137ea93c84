import { hostMatchesSafeList, SAFE_LIST, type SafeListEntry } from "./safe-list.ts"

export const UNPARSEABLE_HOST = "<unparseable>"
const TRUSTED_OS_SETTINGS_SCHEMES = ["x-apple.systempreferences:", "ms-settings:"]

/** Where a link came from. Only used in the log. */
export type ExternalOpenVia = "ipc" | "window-open" | "will-navigate" | "shell-adapter" | "meeting-link"

/** `href` is the link in the form that was checked, and only that form may be opened. `host` is for the log. */
export type ExternalOpenDecision =
  | { readonly action: "open" | "confirm"; readonly host: string; readonly href: string }
  | { readonly action: "deny"; readonly host: string; readonly href?: string }

export const hostForLog = (url: string): string => URL.parse(url)?.host ?? UNPARSEABLE_HOST

export const isTrustedOsSettingsUrl = (url: string): boolean =>
  TRUSTED_OS_SETTINGS_SCHEMES.some((scheme) => url.startsWith(scheme))

export const decideExternalOpen = (url: string, authEntry: SafeListEntry): ExternalOpenDecision => {
  const link = URL.parse(url)
  if (link === null) return { action: "deny", host: UNPARSEABLE_HOST }
  const { hostname, href, protocol } = link
  const host = link.host || `<scheme:${protocol.slice(0, -1)}>`
  if (protocol !== "http:" && protocol !== "https:") return { action: "deny", host, href }
  return { action: hostMatchesSafeList(hostname, [...SAFE_LIST, authEntry]) ? "open" : "confirm", host, href }
}
