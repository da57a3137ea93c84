import type { CalendarMeeting } from "#web/api/calendar/calendar-meeting.ts"
import { calendarEventIdFromThreadKey } from "#web/api/threads/thread-key.ts"
import type { Turn } from "../turns/turn.ts"
import { daysAhead } from "../wording.ts"
import { accountAskedFor, accountIn, accountInFocus, accountOfMeeting, wordsOf } from "./accounts.ts"
import { meetingOfRun } from "./automation-run.ts"
import { sourceRef } from "./sources.ts"

type Meetings = ReadonlyArray<CalendarMeeting>

export const hasCalendar = ({ person, world }: Turn): boolean => world.calendar.providers.has(person.id)

export const isAhead = ({ world }: Turn, { endTime }: CalendarMeeting): boolean => Date.parse(endTime) > world.now()

/** The meetings that `pick` selects, sorted by start time. Empty without a connected calendar. */
export const checkCalendar = (turn: Turn, query: string, pick: (meetings: Meetings) => Meetings): Meetings => {
  const { person, steps, world } = turn
  const provider = world.calendar.providers.get(person.id)
  if (!provider) return []
  const found = pick(world.calendar.meetingsOf(person))
  const sources = found.map(({ id, meetingLink, title }) => sourceRef(provider, id, title, meetingLink))
  steps.push({ toolName: "get_calendar_meetings", label: "Checking your calendar", args: { query }, provider, sources })
  return found
}

/** Whether the text has the last two words of the title, as in "Prep me for the pipeline review". */
const hasEndOfTitle = (text: string, { title }: CalendarMeeting): boolean => {
  const [word, last] = wordsOf(title).slice(-2)
  // "My first call" needn't be the one with that title.
  if (last === undefined || word === "first") return false
  return ` ${wordsOf(text).join(" ")} `.includes(` ${word} ${last} `)
}

const pickMeeting = (turn: Turn, all: Meetings): CalendarMeeting | undefined => {
  const ahead = all.filter((meeting) => isAhead(turn, meeting))
  const own = meetingOfRun(turn) ?? all.find(({ id }) => id === calendarEventIdFromThreadKey(turn.thread.externalKey))
  const candidates = [...(own ? [own] : []), ...ahead]
  const titled =
    candidates.find(({ title }) => title !== "" && turn.text.includes(title)) ??
    (accountAskedFor(turn) ? undefined : candidates.find((meeting) => hasEndOfTitle(turn.text, meeting)))
  if (titled) return titled

  const named = accountIn(turn, turn.text)
  const asksTomorrow = /\btomorrow\b/i.test(turn.text)
  const asksNext = /\bnext (meeting|call)\b/i.test(turn.text)
  const due = ahead.filter(({ startTime }) => {
    const start = Date.parse(startTime)
    return asksTomorrow ? daysAhead(turn, start) === 1 : start > turn.world.now()
  })
  const isOwnDue = asksTomorrow ? due.some((meeting) => meeting === own) : !asksNext || due[0] === own
  // An automation runs for one particular meeting, whatever its instructions call it.
  if (own && !named && (isOwnDue || meetingOfRun(turn))) return own
  const account = asksTomorrow || asksNext ? named : accountInFocus(turn)
  if (account) return ahead.find((meeting) => accountOfMeeting(turn, meeting)?.key === account.key)
  const withCustomer = due.find((meeting) => accountOfMeeting(turn, meeting))
  return withCustomer ?? (asksTomorrow ? due : ahead).find((meeting) => meeting !== own)
}

/**
 * The meeting that the message names or means by "tomorrow" or "my next meeting", else the thread's, else the next with
 * the same customer, else the next one.
 */
export const meetingInFocus = (turn: Turn): CalendarMeeting | undefined =>
  checkCalendar(turn, "upcoming meetings", (all) => {
    const meeting = pickMeeting(turn, all)
    return meeting ? [meeting] : []
  })[0]
