import type { CalendarMeeting } from "#web/api/calendar/calendar-meeting.ts"
import { hasEnded } from "../../calls/call.ts"
import { promisesIn } from "../../companion/reading/call-notes.ts"
import { asPlainMarkdown } from "../../companion/reading/spoken-lines.ts"
import { accountOfDeal, accountOfMeeting } from "../knowledge/accounts.ts"
import { checkCalendar, hasCalendar, isAhead } from "../knowledge/read-calendar.ts"
import { readCalls } from "../knowledge/read-calls.ts"
import { readDealsIfAllowed } from "../knowledge/read-deals.ts"
import type { Turn } from "../turns/turn.ts"
import { bullets, clockTime, counted, daysAhead, firstName, lowerFirst, owed, paragraphs, section } from "../wording.ts"
import { isThreadOf } from "./after-call.ts"
import type { Intent } from "./intent.ts"
import { chips, needsCalendar } from "./offers.ts"

const startOf = ({ startTime }: CalendarMeeting) => Date.parse(startTime)

/** A meeting is over once its call has ended, even if the calendar gives it more time. */
const isOver = (turn: Turn, meeting: CalendarMeeting): boolean => {
  const { person, world } = turn
  const call = world.calls
    .all()
    .findLast(({ ownerId, threadId }) => ownerId === person.id && isThreadOf(turn, meeting, threadId))
  return !isAhead(turn, meeting) || (call !== undefined && hasEnded(call, world.now()))
}

const timeOf = (turn: Turn, meeting: CalendarMeeting): string => {
  if (meeting.isAllDay) return "All day"
  const isRunning = startOf(meeting) <= turn.world.now() && !isOver(turn, meeting)
  return isRunning ? "Now" : clockTime(turn, startOf(meeting))
}

/** "Did Mara have calls today?" */
const asksAboutColleague = ({ person, text, world }: Turn): boolean => {
  const subject = /\b(?:did|does|has|is) (\p{L}+)/iu.exec(text)?.[1]?.toLowerCase()
  return world.people
    .membersOf(person.organizationId)
    .some(({ id, name }) => id !== person.id && firstName(name).toLowerCase() === subject)
}

export const today: Intent = {
  cue: /\b(today|tomorrow|rollup|catch me up|next (call|meeting)|my (action items|calendar|day|meetings|next steps|schedule|tasks))\b|^what['’]?s next\b/i,
  answer: (turn) => {
    if (asksAboutColleague(turn)) return { text: "I can only see your own calendar and calls." }
    if (!hasCalendar(turn)) return needsCalendar()
    const meetings = checkCalendar(turn, "today and tomorrow", (all) =>
      all.filter(
        (meeting) => daysAhead(turn, Date.parse(meeting.endTime)) >= 0 && daysAhead(turn, startOf(meeting)) <= 1,
      ),
    )
    const deals = meetings.length > 0 ? readDealsIfAllowed(turn) : []
    const calls = readCalls(turn, (all) => all.filter(({ at }) => daysAhead(turn, at) >= -1).slice(0, 3))

    const lineOf = (meeting: CalendarMeeting) => {
      const deal = deals.find((each) => accountOfDeal(each).key === accountOfMeeting(turn, meeting)?.key)
      const aim = deal && !isOver(turn, meeting) ? `. Aim: ${lowerFirst(deal.nextStep)}.` : ""
      return `**${timeOf(turn, meeting)}** · ${asPlainMarkdown(meeting.title)}${aim}`
    }
    const todays = meetings.filter((meeting) => daysAhead(turn, startOf(meeting)) <= 0)
    const tomorrows = meetings.filter((meeting) => !todays.includes(meeting))
    const next = meetings.find((meeting) => startOf(meeting) > turn.world.now() && accountOfMeeting(turn, meeting))

    return {
      title: "Today's meetings and follow-ups",
      text: paragraphs(
        todays.length > 0 ? `You have ${counted(todays.length, "meeting")} today.` : "Your calendar is clear today.",
        bullets(todays.map(lineOf)),
        tomorrows.length > 0 && `**Tomorrow**\n\n${bullets(tomorrows.map(lineOf))}`,
        ...calls.map(({ lines, title }) =>
          section(
            turn,
            `Agreed in ${asPlainMarkdown(title)}`,
            promisesIn(lines).map((line) => owed(turn, line)),
          ),
        ),
      ),
      actions: [
        chips(
          next && `Prepare me for ${accountOfMeeting(turn, next)!.name}`,
          calls.length > 0 && "Debrief my last call",
          "What's happening across my deals?",
        ),
      ],
    }
  },
}
