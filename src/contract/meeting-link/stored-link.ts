import { coordsConversationId, encodeBase64, rawQueryParameter } from "./codecs.ts"
import { readMeetingLink } from "./grammar.ts"
import { meetingKey } from "./meeting-key.ts"
import type { MeetingTag } from "./tags.ts"

const withoutQueryOrHash = (url: string): string => url.split(/[?#]/, 1)[0] ?? ""

const identifierParameters = ({ sources }: MeetingTag): ReadonlyArray<string> =>
  sources.flatMap((source) => {
    if (source.from === "query") return [source.parameter]
    return source.from === "coords" ? ["coords"] : []
  })

/** The "coords" of a Teams link also name the tenant and the organiser; only the conversation is kept. */
const storableParameterValue = (parameter: string, search: string): string | null => {
  if (parameter !== "coords") return rawQueryParameter(search, parameter)
  const conversationId = coordsConversationId(search)
  const payload = conversationId && encodeBase64(JSON.stringify({ conversationId }))
  return payload && encodeURIComponent(payload)
}

/** Removes everything that isn't needed to identify the link's meeting: passcode, tracking parameters and fragment. */
export const sanitizeMeetingLinkForStorage = (url: string | null | undefined): string | null => {
  if (url === null || url === undefined) return null
  const cut = withoutQueryOrHash(url.trim())
  const meeting = readMeetingLink(url)
  if (!meeting || meetingKey(cut) === meeting.key) return cut
  const kept = identifierParameters(meeting.definition).flatMap((parameter) => {
    const value = storableParameterValue(parameter, meeting.link.search)
    return value ? [`${parameter}=${value}`] : []
  })
  return kept.length > 0 ? `${cut}?${kept.join("&")}` : cut
}
