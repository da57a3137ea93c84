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
}

/** A room with one link for all these meetings. The backend finds the one in progress, or the nearest. */
export const makePersonalRoom = async (planned: ReadonlyArray<Planned>) => {
  let calendarMeetings: ReadonlyArray<CalendarMeeting> = []
  const rig = await makePipelineRig({ calendarMeetings: () => calendarMeetings })
  const { backend, now } = rig
  const beganAtMs = now()
  const events = planned.map(({ end, id, start }) => ({
    id,
    title: `Meeting ${id}`,
    startMs: beganAtMs + start * MINUTE,
    endMs: beganAtMs + end * MINUTE,
    link: LINK_A,
    userDeclined: false,
  }))
  calendarMeetings = events.map(({ endMs, id, startMs, title }) => ({
    id,
    title,
    startTime: new Date(startMs).toISOString(),
    endTime: new Date(endMs).toISOString(),
    meetingLink: LINK_A,
  }))
  backend.world.overrides = planned.flatMap(({ id, mode }) => (mode ? [{ calendarEventId: id, mode }] : []))
  backend.world.resolution = { _tag: "unmatched" }
  Object.defineProperty(backend.world.resolutions, LINK_A, {
    get: () => {
      const found = matchByLink(LINK_A, events, now(), DESKTOP_CALENDAR_MATCH_GRACE_MS)
      const mode = planned.find(({ id }) => id === found?.id)?.mode ?? null
      return found ? { _tag: "matched", calendarEventId: found.id, perMeetingOverride: mode } : { _tag: "unmatched" }
    },
  })
  return { ...rig, until: (minute: number) => rig.advance(beganAtMs + minute * MINUTE - now()) }
}
