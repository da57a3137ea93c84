import type { CalendarMeeting } from "#web/api/calendar/calendar-meeting.ts"
import type { Turn } from "../turns/turn.ts"

const runOf = ({ thread, world }: Turn) => world.automations.runs.find(({ runThreadId }) => runThreadId === thread.id)

/** The meeting for which an automation ran, if the turn is in the conversation of that run. */
export const meetingOfRun = (turn: Turn): CalendarMeeting | undefined => {
  const run = runOf(turn)
  return run && turn.world.calendar.meetingsOf(turn.person).find(({ id }) => id === run.subjectKey)
}

/** The automation whose instructions this turn carries out. Undefined for a user's reply after the run has ended. */
export const automationAtWork = (turn: Turn) => {
  const run = runOf(turn)
  return run && !run.endedAt ? turn.world.automations.all.find(({ id }) => id === run.automationId) : undefined
}

/** An automation may use only the connectors that it was given. */
export const mayUseConnector = (turn: Turn, provider: string): boolean =>
  automationAtWork(turn)?.connectors.includes(provider) ?? true
