import { Effect, Stream } from "effect"
import { MeetingNotFound } from "#web/api/calendar/calendar-errors.ts"
import { CalendarGroup } from "#web/api/calendar/calendar-group.ts"
import { CurrentUser } from "#web/api/common/authorization.ts"
import { serve } from "../serving.ts"
import { meetingsInRange, ownCalendar } from "./own-calendar.ts"

export const calendarHandlers = serve(CalendarGroup, ({ world }) => ({
  getUpcomingMeetings: ({ query }) => Effect.map(meetingsInRange(world, query), (meetings) => ({ meetings })),
  getMeetingDetails: Effect.fnUntraced(function* ({ params }) {
    const meeting = (yield* ownCalendar(world)).find(({ id }) => id === params.meetingId)
    return meeting ?? (yield* new MeetingNotFound({ message: "There is no such meeting." }))
  }),
  // The store publishes every change, so no watch is needed.
  syncCalendar: () => Effect.as(ownCalendar(world), { watchCreated: false }),
  subscribeCalendarEvents: Effect.fnUntraced(function* () {
    const events = yield* world.eventsTo((yield* CurrentUser).id, "session")
    return Stream.filter(events, (event) => event._tag === "calendar_changed")
  }),
}))
