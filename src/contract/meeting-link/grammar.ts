import type { CallPlatform } from "../meetings/meeting-platform.ts"
import { withoutTrailing } from "../common/text.ts"
import { matchesSuffix, parseHttpUrl } from "../common/url.ts"
import { coordsConversationId, decodeOnce, rawQueryParameter } from "./codecs.ts"
import { platformForHost } from "./platforms.ts"
import { type IdentifierSource, type IdSpace, type MeetingTag, tagsFor } from "./tags.ts"

interface ParsedLink {
  readonly platform: CallPlatform
  readonly host: string
  /** In lower case and without trailing slashes. Percent escapes aren't decoded. */
  readonly path: string
  readonly search: string
}

export const parse = (link: string): ParsedLink | null => {
  const url = parseHttpUrl(link)
  const platform = platformForHost(url?.hostname ?? "")
  if (!url || platform === "unknown") return null
  return { platform, host: url.hostname, path: withoutTrailing(url.pathname.toLowerCase(), /\//), search: url.search }
}

const sourceClaimsHost = ({ hosts }: IdentifierSource, host: string): boolean =>
  hosts?.some((suffix) => matchesSuffix(host, suffix)) ?? true

export const identifierFrom = (source: IdentifierSource, { host, path, search }: ParsedLink): string | null => {
  if (!sourceClaimsHost(source, host)) return null
  switch (source.from) {
    case "path":
      return source.pattern.exec(path)?.[1] ?? null
    case "host-and-path":
      return source.pattern.test(path) ? host + path : null
    case "query":
      return source.under.test(path) ? rawQueryParameter(search, source.parameter) : null
    case "coords":
      return source.under.test(path) ? coordsConversationId(search) : null
  }
}

// oxlint-disable-next-line no-control-regex -- the pattern must match them
const hasControlCharacter = (text: string): boolean => /[\u0000-\u001f\u007f]/.test(text)

/**
 * Groups of digits joined by single dashes. The pattern looks for what may not occur, because a repeated group would
 * overflow the regex engine's stack.
 */
const isNumericIdentifier = (text: string): boolean => text !== "" && !/[^\d-]|^-|--|-$/.test(text)

const isInIdSpace = (idSpace: IdSpace, text: string): boolean => idSpace === "opaque" || isNumericIdentifier(text)

const canonicalIdentifier = (idSpace: IdSpace, text: string): string =>
  idSpace === "numeric" ? text.replaceAll("-", "") : text.toLowerCase()

export const identifierOf = ({ idSpace, notMeetings, sources }: MeetingTag, link: ParsedLink): string | null => {
  if (notMeetings?.some((pattern) => pattern.test(link.path))) return null
  for (const source of sources) {
    const raw = identifierFrom(source, link)
    if (raw === null) continue
    const text = source.from === "coords" ? raw : decodeOnce(raw)
    if (hasControlCharacter(text)) return null
    if (isInIdSpace(idSpace, text)) return canonicalIdentifier(idSpace, text)
  }
  return null
}

export const buildMeetingKey = (platform: string, tag: string, identifier: string): string =>
  `${platform}/${tag}/${identifier}`

export const parseMeetingKey = (key: string) => {
  const [platform = "", tag = "", ...identifier] = key.split("/")
  return { platform, tag, identifier: identifier.join("/") }
}

export interface NamedMeeting {
  readonly link: ParsedLink
  readonly definition: MeetingTag
  readonly identifier: string
  readonly key: string
}

/** Finds the meeting that a link names, using the first of the platform's tags that matches. */
export const readMeetingLink = (url: string | null | undefined): NamedMeeting | null => {
  const link = parse(url ?? "")
  if (!link) return null
  for (const definition of tagsFor(link.platform)) {
    const identifier = identifierOf(definition, link)
    if (identifier)
      return { link, definition, identifier, key: buildMeetingKey(link.platform, definition.tag, identifier) }
  }
  return null
}

const DEFAULT_PORT = /^(https:\/\/[^/?#]*):443(?=[/?#]|$)/

/**
 * Whether the URL parser leaves the link unchanged. A link that it rewrites may mean something else to another parser.
 */
const isWrittenPlainly = (link: string): boolean =>
  !/\s/.test(link) &&
  link.toLowerCase().startsWith("https://") &&
  parseHttpUrl(link)?.href.toLowerCase() === link.toLowerCase().replace(DEFAULT_PORT, "$1")

export const acceptsMeetingLink = (candidate: string | null | undefined): boolean => {
  const meeting = readMeetingLink(candidate)
  return (
    meeting !== null && meeting.definition.acceptance !== "identity-only" && isWrittenPlainly(candidate?.trim() ?? "")
  )
}
