import { Effect } from "effect"
import type { UserId } from "#contract/common/identifiers.ts"
import type { ConversationalAction } from "#web/api/actions/conversational-action.ts"
import { CalendarAlreadyConnected, CalendarNotConnected } from "#web/api/calendar/calendar-errors.ts"
import type { TimeRangeParams } from "#web/api/calendar/calendar-meeting.ts"
import type { CalendarProvider } from "#web/api/calendar/calendar-provider.ts"
import { isConnectGoogleCalendarAction } from "#web/api/calendar/connect-calendar-action.ts"
import type { World } from "../world.ts"
import { PILOT_REVIEW_MEETING } from "./calendar-seed.ts"

export const ownCalendar = Effect.fnUntraced(function* (world: World) {
  const person = yield* world.people.caller
  if (world.calendar.providers.has(person.id)) return world.calendar.meetingsOf(person)
  return yield* new CalendarNotConnected({ message: "No calendar is connected." })
})

/** The meetings that overlap the range, which starts now unless it says otherwise. */
export const meetingsInRange = (world: World, { end, start }: TimeRangeParams) =>
  Effect.map(ownCalendar(world), (meetings) => {
    const [from, to] = [start?.getTime() ?? world.now(), end?.getTime() ?? Number.POSITIVE_INFINITY]
    return meetings.filter(({ endTime, startTime }) => Date.parse(endTime) > from && Date.parse(startTime) < to)
  })

/** Fails when the caller has connected another provider's calendar: a user has one at a time. */
export const callerFreeFor = Effect.fnUntraced(function* (world: World, provider: CalendarProvider) {
  const person = yield* world.people.caller
  const connectedProvider = world.calendar.providers.get(person.id) ?? provider
  if (connectedProvider === provider) return person
  const message = "Another calendar is already connected. Disconnect it first."
  return yield* new CalendarAlreadyConnected({ message, connectedProvider })
})

const isOpenOffer = (action: ConversationalAction): boolean =>
  action.type === "action_card" && action.status === "pending" && isConnectGoogleCalendarAction(action.ctaAction)

/**
 * An empty calendar gets the meeting that the simulated call plays. Also completes the assistant's pending cards that
 * offer to connect a calendar.
 */
export const connectCalendar = (world: World, userId: UserId, provider: CalendarProvider): void => {
  const { calendar, people } = world
  const person = people.byId.get(userId)!
  calendar.providers.set(userId, provider)
  if (calendar.meetingsOf(person).length === 0) calendar.addMeeting(person, PILOT_REVIEW_MEETING)
  for (const thread of world.threads.all.filter(({ ownerId }) => ownerId === userId)) {
    for (const { id } of thread.messages.filter(({ actions }) => actions?.some(isOpenOffer))) {
      world.threads.changeActions(thread, id, (action) =>
        isOpenOffer(action) ? ({ ...action, status: "completed" } as typeof action) : action,
      )
    }
  }
}

export const disconnectCaller = Effect.fnUntraced(function* <E>(world: World, provider: CalendarProvider, missing: E) {
  const { id } = yield* world.people.caller
  if (world.calendar.providers.get(id) !== provider) return yield* Effect.fail(missing)
  world.calendar.providers.delete(id)
  world.preferences.of(id).scheduledBots.clear()
  return {}
})
