import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { withoutTrailing } from "#contract/common/text.ts"
import { withBaseUrl } from "../client/base-url.ts"

const SOCKET_SCHEMES: Readonly<Record<string, string>> = { "https:": "wss:", "http:": "ws:" }

/** Null if the API's base URL isn't a web URL. The result contains the ticket: never log it. */
export const dictationSocketUrl = (
  ticket: string,
  baseUrl = withBaseUrl("/"),
  pageUrl = location.href,
): string | null => {
  const url = URL.parse(
    `${withoutTrailing(baseUrl, /\//)}${API_V1_PREFIX}/dictation/stream/${encodeURIComponent(ticket)}`,
    pageUrl,
  )
  const scheme = url && SOCKET_SCHEMES[url.protocol]
  if (!scheme) return null
  url.protocol = scheme
  return url.href
}
