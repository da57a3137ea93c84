import type { CalendarMeeting } from "#web/api/calendar/calendar-meeting.ts"
import type { Turn } from "../turns/turn.ts"

const runOf = ({ thread, world }: Turn) => world.automations.runs.find(({ runThreadId }) => runThreadId === thread.id)

/** In the conversation of an automation's run, the meeting that it ran for. */
export const meetingOfRun = (turn: Turn): CalendarMeeting | undefined => {
  const run = runOf(turn)
  return run && turn.world.calendar.meetingsOf(turn.person).find(({ id }) => id === run.subjectKey)
}

/** The automation whose instructions the turn carries out. None once its run has ended and the user replies. */
export const automationAtWork = (turn: Turn) => {
  const run = runOf(turn)
  return run && !run.endedAt ? turn.world.automations.all.find(({ id }) => id === run.automationId) : undefined
}

/** An automation may use only the connectors that it was given. */
export const mayUseConnector = (turn: Turn, provider: string): boolean =>
  automationAtWork(turn)?.connectors.includes(provider) ?? true
