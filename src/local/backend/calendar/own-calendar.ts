import { Effect } from "effect"
import { CalendarNotConnected } from "#web/api/calendar/calendar-errors.ts"
import type { TimeRangeParams } from "#web/api/calendar/calendar-meeting.ts"
import type { World } from "../world.ts"

export const ownCalendar = Effect.fnUntraced(function* (world: World) {
  const person = yield* world.people.caller
  if (world.calendar.providers.has(person.id)) return world.calendar.meetingsOf(person)
  return yield* new CalendarNotConnected({ message: "No calendar is connected." })
})

/** From now on where the range says nothing. A meeting that reaches into it counts. */
export const meetingsInRange = (world: World, { end, start }: TimeRangeParams) =>
  Effect.map(ownCalendar(world), (meetings) => {
    const [from, to] = [start?.getTime() ?? world.now(), end?.getTime() ?? Number.POSITIVE_INFINITY]
    return meetings.filter(({ endTime, startTime }) => Date.parse(endTime) > from && Date.parse(startTime) < to)
  })
