import type { UpcomingRuns } from "#web/api/automations/automation.ts"
import type { CalendarMeeting } from "#web/api/calendar/calendar-meeting.ts"
import { MINUTE_MS } from "../time.ts"
import type { World } from "../world.ts"
import type { StoredAutomation } from "./automation-store.ts"
import { eventTimeOf, matchesFilter } from "./event-types.ts"

const UPCOMING_RUNS_MAX = 20

/** A meeting that an automation can run for. */
export interface Subject {
  readonly meeting: CalendarMeeting
  readonly subjectAt: Date
  readonly runsAt: Date
}

export const ownerOf = (world: World, { ownerId }: StoredAutomation) => world.people.byId.get(ownerId)!

const isAttended = ({ isAllDay, participants }: CalendarMeeting) =>
  !isAllDay && !participants.some(({ responseStatus, self }) => self && responseStatus === "declined")

/** The meetings that the owner attends, before the automation's filter is applied. */
export const meetingsFor = (world: World, automation: StoredAutomation): ReadonlyArray<CalendarMeeting> => {
  const owner = ownerOf(world, automation)
  return world.calendar.providers.has(owner.id) ? world.calendar.meetingsOf(owner).filter(isAttended) : []
}

/** The matching meetings, past and future, sorted by the time of their run. */
export const subjectsOf = (world: World, automation: StoredAutomation): ReadonlyArray<Subject> =>
  meetingsFor(world, automation)
    .filter((meeting) => matchesFilter(automation.trigger, meeting, ownerOf(world, automation)))
    .map((meeting) => {
      const at = eventTimeOf(automation.trigger, meeting)
      return { meeting, subjectAt: new Date(at), runsAt: new Date(at + automation.trigger.offsetMinutes * MINUTE_MS) }
    })
    .toSorted((one, other) => one.runsAt.getTime() - other.runsAt.getTime())

/** The meetings that a manual run can choose from: those that haven't ended, or whose run is still to come. */
export const openSubjectsOf = (world: World, automation: StoredAutomation): ReadonlyArray<Subject> =>
  subjectsOf(world, automation).filter(
    ({ meeting, runsAt }) => Math.max(Date.parse(meeting.endTime), runsAt.getTime()) > world.now(),
  )

export const upcomingRunsOf = (world: World, automation: StoredAutomation): UpcomingRuns => ({
  known: world.calendar.providers.has(automation.ownerId),
  runs: (automation.enabled ? subjectsOf(world, automation) : [])
    .filter(({ runsAt }) => runsAt.getTime() > world.now())
    .slice(0, UPCOMING_RUNS_MAX)
    .map(({ meeting, runsAt, subjectAt }) => ({ subjectKey: meeting.id, label: meeting.title, subjectAt, runsAt })),
})
