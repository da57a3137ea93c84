import { getDomain } from "tldts"

/** Three consecutive pieces of an address; joined, they give it back. */
export interface SplitUrl {
  readonly beforeApex: string
  readonly apex: string
  readonly afterApex: string
}

interface Span {
  readonly start: number
  readonly end: number
}

/** Null for an IP address and for a host that is a public suffix itself. */
export const registrableDomain = (host: string): string | null => getDomain(host, { allowPrivateDomains: false })

export const urlAuthoritySpan = (text: string): Span | null => {
  const separator = text.indexOf("://")
  if (separator < 0) return null
  const start = separator + "://".length
  // A browser ends the authority at a backslash too, so what follows one must never be taken for the host.
  const length = text.slice(start).search(/[/\\?#]/)
  return { start, end: length < 0 ? text.length : start + length }
}

/** Where the host stands in the text. What comes before an "@" is only a user's name, whatever it looks like. */
export const apexIndexInUrl = (text: string, host: string, { start, end }: Span): number | null => {
  const from = Math.max(start, text.lastIndexOf("@", end - 1) + 1)
  // Lowering other letters could change the text's length.
  const index = text.replace(/[A-Z]/g, (capital) => capital.toLowerCase()).indexOf(host, from)
  return index < 0 || index >= end ? null : index
}

/** Sets off the part of an address that says whose site it is. Where that can't be told for sure, nothing is set off. */
export const splitUrlApex = (url: string): SplitUrl => {
  const unsplit = { beforeApex: url, apex: "", afterApex: "" }
  const host = URL.parse(url)?.hostname ?? ""
  const apex = registrableDomain(host) ?? host
  const span = urlAuthoritySpan(url)
  const hostStart = span && apex.includes(".") ? apexIndexInUrl(url, host, span) : null
  if (hostStart === null) return unsplit
  // Not counted from the host's end, which may be a dot that the domain doesn't have.
  const start = hostStart + host.lastIndexOf(apex)
  const end = start + apex.length
  return { beforeApex: url.slice(0, start), apex: url.slice(start, end), afterApex: url.slice(end) }
}
