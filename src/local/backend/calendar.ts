import { Effect } from "effect"
import { HttpApiBuilder } from "effect/http-api"
import { CurrentUser } from "#web/api/authorization.ts"
import { OrvoApi } from "./api.ts"
import { Backend } from "./services.ts"

export const CalendarLive = HttpApiBuilder.group(
  OrvoApi,
  "calendar",
  Effect.fn(function* (handlers) {
    const { world } = yield* Backend
    return handlers.handle("getUpcomingMeetings", ({ query }) =>
      Effect.map(CurrentUser, ({ id }) => {
        const { email } = world.people.get(id)!
        const from = query.start ? Date.parse(query.start) : world.now()
        const to = query.end ? Date.parse(query.end) : Number.POSITIVE_INFINITY
        const meetings = world.meetings.filter(
          ({ endTime, participants, startTime }) =>
            Date.parse(endTime) > from &&
            Date.parse(startTime) < to &&
            participants.some((guest) => guest.email === email),
        )
        return { meetings }
      }),
    )
  }),
)
