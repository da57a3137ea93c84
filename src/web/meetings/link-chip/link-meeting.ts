import { type PerMeetingMode, resolveEffectiveMode } from "#contract/capture/recording-mode.ts"
import { linksMatch, meetingKey } from "#contract/meeting-link/meeting-key.ts"
import { detectMeetingPlatform } from "#contract/meeting-link/platforms.ts"
import { meetingIdentifierAsWritten } from "#contract/meeting-link/written-link.ts"
import { matchCallToCalendarEvent } from "#contract/meetings/call-matching.ts"
import { NOT_READ } from "#contract/meetings/zoom-identity.ts"
import type { RecordingChoices } from "../actions/imminent-meeting.ts"
import type { MeetingInfo } from "../actions/meeting-info.ts"
import type { LinkMeetingDescription } from "./meeting-caption.ts"

export const LINK_MATCH_GRACE_MS = 300_000
export const UPCOMING_LINK_WINDOW_MS = 3 * 3_600_000

/** The kinds of link whose identifier people know as the meeting's number or room. */
export const MEETING_ID_TAGS: ReadonlySet<string> = new Set([
  "zoom/j",
  "zoom/w",
  "zoom/my",
  "google_meet/m",
  "microsoft_teams/meet",
  "goto_meeting/join",
  "goto_meeting/room",
])

type Meetings = ReadonlyArray<MeetingInfo>

/** What decides which meeting a link belongs to and how that is recorded, with how far each read has come. */
export interface LinkContext extends RecordingChoices {
  readonly onDesktop: boolean
  readonly settingsLoading: boolean
  readonly settingsUnavailable: boolean
  readonly overridesUnavailable: boolean
  readonly meetings: Meetings
  readonly meetingsLoading: boolean
  readonly meetingsError: boolean
  readonly calendarLoading: boolean
  readonly calendarUnavailable: boolean
}

export type ModeLookup =
  | { readonly status: "loading" | "unavailable" }
  | { readonly status: "known"; readonly mode: PerMeetingMode | null; readonly matchedMeeting: boolean }

/** The calendar event that a call on this link would be right now. */
export const matchLinkToMeeting = (meetings: Meetings, link: string): MeetingInfo | null => {
  const match = matchCallToCalendarEvent({
    candidates: meetings.map(({ endTime, id, meetingLink, startTime, title }) => ({
      id,
      title,
      startMs: Date.parse(startTime),
      endMs: Date.parse(endTime),
      link: meetingLink,
      userDeclined: null,
    })),
    observedLink: link,
    zoomIdentity: NOT_READ,
    zoomTitle: null,
    recallTitle: null,
    callPlatform: null,
    referenceMs: Date.now(),
    linkGraceMs: LINK_MATCH_GRACE_MS,
    matchesSoleMeetingInProgress: false,
  })
  return (match._tag === "matched" && meetings.find(({ id }) => id === match.eventId)) || null
}

export const upcomingMeetingsWithLink = (meetings: Meetings, link: string): Meetings => {
  const now = Date.now()
  const startsIn = ({ startTime }: MeetingInfo) => Date.parse(startTime) - now
  return meetings
    .filter((meeting) => startsIn(meeting) > 0 && startsIn(meeting) <= UPCOMING_LINK_WINDOW_MS)
    .filter(({ meetingLink }) => linksMatch(meetingLink, link))
    .toSorted((one, other) => startsIn(one) - startsIn(other))
}

const effectiveModeOf = (context: LinkContext, meeting: MeetingInfo | null): PerMeetingMode | null =>
  resolveEffectiveMode(context.desktopSettings?.recordingMode ?? null, meeting && context.getMeetingOverride(meeting))

export const firstDoNotRecord = (context: LinkContext, meetings: Meetings): MeetingInfo | null =>
  meetings.find((meeting) => effectiveModeOf(context, meeting) === "do_not_record") ?? null

/** A meeting that is still hours away counts only when it forbids recording: its call may begin early. */
export const meetingForLink = (context: LinkContext, link: string): MeetingInfo | null =>
  matchLinkToMeeting(context.meetings, link) ??
  firstDoNotRecord(context, upcomingMeetingsWithLink(context.meetings, link))

/** Null when the reads that every link needs have arrived. */
export const chipModeStatus = (context: LinkContext): "loading" | "unavailable" | null => {
  const { onDesktop } = context
  if (context.calendarLoading || context.meetingsLoading || (onDesktop && context.settingsLoading)) return "loading"
  if (onDesktop && (context.settingsUnavailable || context.desktopSettings === null)) return "unavailable"
  return context.calendarUnavailable || (context.meetingsError && context.meetings.length === 0) ? "unavailable" : null
}

const namedMeeting = (context: LinkContext, link: string): MeetingInfo | null =>
  meetingForLink(context, link) ?? upcomingMeetingsWithLink(context.meetings, link)[0] ?? null

export const linkChipModeLookup = (context: LinkContext, link: string): ModeLookup => {
  const status = chipModeStatus(context)
  if (status) return { status }
  // Only a calendar meeting can have an override, so other links needn't wait for them.
  if (namedMeeting(context, link)) {
    if (context.overridesUnavailable) return { status: "unavailable" }
    if (!context.overridesReady) return { status: "loading" }
  }
  const meeting = meetingForLink(context, link)
  return { status: "known", mode: effectiveModeOf(context, meeting), matchedMeeting: meeting !== null }
}

export const displayMeetingId = (link: string): string | null =>
  MEETING_ID_TAGS.has(meetingKey(link)?.split("/", 2).join("/") ?? "") ? meetingIdentifierAsWritten(link) : null

export const describeLinkMeeting = (context: LinkContext, link: string): LinkMeetingDescription | null => {
  if (linkChipModeLookup(context, link).status !== "known") return null
  const meeting = namedMeeting(context, link)
  if (meeting) return { kind: "calendar", title: meeting.title, start: meeting.startTime, end: meeting.endTime }
  const platform = detectMeetingPlatform(link)
  return platform === "unknown" ? null : { kind: "unscheduled", platform, meetingId: displayMeetingId(link) }
}
