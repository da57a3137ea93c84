import { parseHttpUrl } from "#contract/common/url.ts"

export type WebsiteUrl =
  | { readonly valid: true; readonly url: string; readonly host: string }
  | { readonly valid: false; readonly url: null; readonly host: null }

const INVALID: WebsiteUrl = { valid: false, url: null, host: null }

/** Null for a scheme without slashes, such as a mail address. A colon before a digit begins a port. */
const withScheme = (text: string): string | null => {
  if (/^[a-z][a-z\d+.-]*:\/\//i.test(text)) return text.replace(/^http:/i, "https:")
  return /^[a-z][a-z\d+.-]*:(?!\d)/i.test(text) ? null : `https://${text}`
}

/** Converts the website that a user typed to a URL that the backend can research. */
export const normalizeWebsiteUrl = (input: string): WebsiteUrl => {
  const text = input.trim()
  const url = /^\S+$/.test(text) ? withScheme(text) : null
  const parsed = parseHttpUrl(url ?? "")
  if (url === null || !parsed || parsed.username || parsed.password) return INVALID
  const { host, hostname } = parsed
  return hostname.includes(".") && !hostname.endsWith(".") ? { valid: true, url, host } : INVALID
}
