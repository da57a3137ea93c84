import { MEETING_URL_CORPUS } from "./corpus.ts"
import { acceptsMeetingLink, readMeetingLink } from "./grammar.ts"
import { assertGrammarCovers } from "./self-check.ts"

// A grammar that misreads its samples could assign recordings to the wrong meeting, so the app refuses to start.
assertGrammarCovers(MEETING_URL_CORPUS)

type Link = string | null | undefined

/** Platform, tag and identifier, such as "zoom/j/123456789": the same for every way of writing the meeting's link. */
export const meetingKey = (url: Link): string | null => readMeetingLink(url)?.key ?? null

/** Whether a link that somebody typed or pasted may be taken as a meeting's link. */
export const isAcceptableMeetingUrl: (candidate: Link) => boolean = acceptsMeetingLink

export const linksMatch = (a: Link, b: Link): boolean => {
  const key = meetingKey(a)
  return key !== null && key === meetingKey(b)
}

/** Not the opposite of `linksMatch`: a link without a key proves nothing either way. */
export const provablyDifferentCall = (a: Link, b: Link): boolean => {
  const [one, other] = [meetingKey(a), meetingKey(b)]
  return one !== null && other !== null && one !== other
}

export interface MeetingIdentity {
  readonly meetingLink: string | null
  readonly recallWindowId: string | null
}

/** One window can show two calls in a row, so window ids are compared only if a link is missing. */
export const matchMeetingIdentity = (a: MeetingIdentity, b: MeetingIdentity): boolean =>
  a.meetingLink?.trim() && b.meetingLink?.trim()
    ? linksMatch(a.meetingLink, b.meetingLink)
    : a.recallWindowId !== null && a.recallWindowId === b.recallWindowId
