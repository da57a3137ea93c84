import type { CalendarMeeting } from "#web/api/calendar/calendar-meeting.ts"
import { calendarEventIdFromThreadKey } from "#web/api/threads/thread-key.ts"
import type { Turn } from "../turns/turn.ts"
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
  if (own && !accountIn(turn, turn.text)) return own
  const account = /\bnext (meeting|call)\b/i.test(turn.text) ? accountIn(turn, turn.text) : accountInFocus(turn)
  if (account) return ahead.find((meeting) => accountOfMeeting(turn, meeting)?.key === account.key)
  const notBegun = ahead.filter(({ startTime }) => Date.parse(startTime) > turn.world.now())
  return notBegun.find((meeting) => accountOfMeeting(turn, meeting)) ?? ahead[0]
}

/** The meeting named in the message, else the thread's, else the next with the same customer, else the next one. */
export const meetingInFocus = (turn: Turn): CalendarMeeting | undefined =>
  checkCalendar(turn, "upcoming meetings", (all) => {
    const meeting = pickMeeting(turn, all)
    return meeting ? [meeting] : []
  })[0]
