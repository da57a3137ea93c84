import { withoutTrailing } from "../common/text.ts"
import { parseHttpUrl } from "../common/url.ts"
import { decodeOnce } from "./codecs.ts"
import { readMeetingLink } from "./grammar.ts"
import { meetingKey } from "./meeting-key.ts"

/** The meeting's code or room name for display, in the letter case in which the link writes it. */
export const meetingIdentifierAsWritten = (link: string): string | null => {
  const identifier = readMeetingLink(link)?.identifier
  if (!identifier) return null
  const path = decodeOnce(parseHttpUrl(link)?.pathname ?? "")
  const start = path.toLowerCase().lastIndexOf(identifier)
  const written = start < 0 ? "" : path.slice(start, start + identifier.length)
  return written.toLowerCase() === identifier ? written : identifier
}

const ENTITIES: Readonly<Record<string, string>> = {
  "&amp;": "&",
  "&lt;": "<",
  "&gt;": ">",
  "&quot;": '"',
  "&#39;": "'",
  "&apos;": "'",
  "&nbsp;": " ",
}
const ENTITY = new RegExp(Object.keys(ENTITIES).join("|"), "g")
const LINK = /https?:\/\/[^<>"']*/i
/** Meeting links are ASCII. A Japanese sentence has no spaces around them. */
const BETWEEN_LINKS = /[^!-~]+/
/** Punctuation of the sentence, and the marks of Markdown's emphasis and code. */
const AROUND_LINK = /[.,;:!?)\]}*~`]/

export const firstMeetingLinkInText = (text: string | null | undefined): string | null => {
  for (const word of (text ?? "").replace(ENTITY, (entity) => ENTITIES[entity] ?? entity).split(BETWEEN_LINKS)) {
    const link = withoutTrailing(LINK.exec(word)?.[0] ?? "", AROUND_LINK)
    if (link !== "" && meetingKey(link) !== null) return link
  }
  return null
}
