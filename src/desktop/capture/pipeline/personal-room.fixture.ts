import type { PerMeetingMode } from "#contract/capture/recording-mode.ts"
import { matchByLink } from "#contract/meetings/call-matching.ts"
import { DESKTOP_CALENDAR_MATCH_GRACE_MS } from "#contract/meetings/detected-meeting.ts"
import type { CalendarMeeting } from "../../shell/backend/api-answers.ts"
import { LINK_A, makePipelineRig } from "./pipeline.fixture.ts"

const MINUTE = 60_000

/** Times are in minutes. Without a mode, a meeting is recorded by this computer. */
export interface Planned {
  readonly id: string
  readonly start: number
  readonly end: number
  readonly mode?: PerMeetingMode
  /** Of a meeting elsewhere. */
  readonly link?: string
}

/** A room with one link for all these meetings. The backend finds the one in progress, or the nearest. */
export const makePersonalRoom = async (planned: ReadonlyArray<Planned>) => {
  let calendarMeetings: ReadonlyArray<CalendarMeeting> = []
  const rig = await makePipelineRig({ calendarMeetings: () => calendarMeetings })
  const { backend, now } = rig
  const beganAtMs = now()
  const events = planned.map(({ end, id, link = LINK_A, start }) => ({
    id,
    title: `Meeting ${id}`,
    startMs: beganAtMs + start * MINUTE,
    endMs: beganAtMs + end * MINUTE,
    link,
    userDeclined: false,
  }))
  calendarMeetings = events.map(({ endMs, id, link, startMs, title }) => ({
    id,
    title,
    startTime: new Date(startMs).toISOString(),
    endTime: new Date(endMs).toISOString(),
    meetingLink: link,
  }))
  backend.world.overrides = planned.flatMap(({ id, mode }) => (mode ? [{ calendarEventId: id, mode }] : []))
  backend.world.resolution = { _tag: "unmatched" }
  // As over a network, so that a lookup every five minutes comes a little later each time.
  backend.slow("resolveDesktopCall", 50)
  for (const link of new Set(events.map((event) => event.link))) {
    Object.defineProperty(backend.world.resolutions, link, {
      get: () => {
        const found = matchByLink(link, events, now(), DESKTOP_CALENDAR_MATCH_GRACE_MS)
        const mode = planned.find(({ id }) => id === found?.id)?.mode ?? null
        return found ? { _tag: "matched", calendarEventId: found.id, perMeetingOverride: mode } : { _tag: "unmatched" }
      },
    })
  }
  return { ...rig, until: (minute: number) => rig.advance(beganAtMs + minute * MINUTE - now()) }
}
