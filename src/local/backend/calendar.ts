import { Effect } from "effect"
import { CalendarGroup } from "#web/api/calendar/calendar-group.ts"
import { CurrentUser } from "#web/api/common/authorization.ts"
import { serve } from "./serving.ts"

export const calendarHandlers = [
  serve(CalendarGroup, ({ world }) => ({
    getUpcomingMeetings: ({ query }) =>
      Effect.map(CurrentUser, ({ id }) => {
        const { email } = world.people.get(id)!
        const from = query.start?.getTime() ?? world.now()
        const to = query.end?.getTime() ?? Number.POSITIVE_INFINITY
        const meetings = world.meetings.filter(
          ({ endTime, participants, startTime }) =>
            Date.parse(endTime) > from &&
            Date.parse(startTime) < to &&
            participants.some((guest) => guest.email === email),
        )
        return { meetings }
      }),
  })),
]
