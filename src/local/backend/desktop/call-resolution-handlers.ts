import { Effect } from "effect"
import { type CallMatchCandidate, matchCallToCalendarEvent } from "#contract/meetings/call-matching.ts"
import type { ResolvedCall } from "#contract/meetings/call-resolution.ts"
import { DESKTOP_CALENDAR_MATCH_GRACE_MS } from "#contract/meetings/detected-meeting.ts"
import { NOT_READ, zoomIdentityFromRead } from "#contract/meetings/zoom-identity.ts"
import type { CalendarMeeting } from "#web/api/calendar/calendar-meeting.ts"
import { DesktopShellGroup } from "#web/api/desktop/desktop-shell-group.ts"
import type { DesktopCallResolveRequest } from "#web/api/desktop/recording-session-wire.ts"
import { meetingsInRange } from "../calendar/own-calendar.ts"
import { overrideOf } from "../preferences/preference-store.ts"
import { serve } from "../serving.ts"

const toCandidate = ({
  endTime,
  id,
  meetingLink,
  participants,
  startTime,
  title,
}: CalendarMeeting): CallMatchCandidate => ({
  id,
  title,
  startMs: Date.parse(startTime),
  endMs: Date.parse(endTime),
  link: meetingLink,
  userDeclined: participants.some(({ responseStatus, self }) => self && responseStatus === "declined"),
})

const match = (evidence: DesktopCallResolveRequest, meetings: ReadonlyArray<CalendarMeeting>, now: number) => {
  const { meetingLink, platform, recallTitle, zoomLink, zoomTitle } = evidence
  return matchCallToCalendarEvent({
    candidates: meetings.map(toCandidate),
    observedLink: meetingLink,
    zoomIdentity: zoomLink === undefined ? NOT_READ : zoomIdentityFromRead(zoomLink, zoomTitle),
    zoomTitle,
    recallTitle,
    callPlatform: platform,
    referenceMs: now,
    linkGraceMs: DESKTOP_CALENDAR_MATCH_GRACE_MS,
    // The desktop app only asks about calls with some evidence, so no meeting is guessed from the time alone.
    matchesSoleMeetingInProgress: false,
  })
}

export const callResolutionHandlers = serve(DesktopShellGroup, ({ world }) => ({
  resolveDesktopCall: Effect.fnUntraced(
    function* ({ payload }) {
      const now = world.now()
      const [start, end] = [now - DESKTOP_CALENDAR_MATCH_GRACE_MS, now + DESKTOP_CALENDAR_MATCH_GRACE_MS]
      const meetings = yield* meetingsInRange(world, { start: new Date(start), end: new Date(end) })
      const result = match(payload, meetings, now)
      if (result._tag === "unmatched") return { _tag: "unmatched", reason: result.reason } satisfies ResolvedCall
      const meeting = meetings.find(({ id }) => id === result.eventId)!
      const perMeetingOverride = overrideOf(yield* world.preferences.ofCaller, meeting)
      return { _tag: "matched", calendarEventId: meeting.id, perMeetingOverride } satisfies ResolvedCall
    },
    Effect.catchTag("CalendarNotConnected", () =>
      Effect.succeed<ResolvedCall>({ _tag: "unmatched", reason: "calendar_not_connected" }),
    ),
  ),
}))
