import { resolveEffectiveMode } from "#contract/capture/recording-mode.ts"
import { isAcceptableMeetingUrl } from "#contract/meeting-link/meeting-key.ts"
import type { MeetingCallPreference } from "#contract/meetings/call-preference.ts"
import type { CalendarMeeting } from "#web/api/calendar/calendar-meeting.ts"
import { botAt, sendBot } from "../calls/bot-life.ts"
import { isColleague, type Person } from "../people/people-store.ts"
import { DAY_MINUTES, MINUTE_MS } from "../time.ts"
import type { World } from "../world.ts"
import { overrideOf, type Preferences } from "./preference-store.ts"

const autoJoinCovers = ({ autoJoin, settings }: Preferences, person: Person, { participants }: CalendarMeeting) => {
  if (settings.recordingMode === "notetaker") return false
  if (autoJoin === "external_only")
    return participants.some(({ email, resource }) => !resource && !isColleague(person, email))
  return autoJoin === "all_meetings"
}

/** An override for the meeting or its series takes precedence over the account's settings. */
export const preferenceFor = (
  preferences: Preferences,
  person: Person,
  meeting: CalendarMeeting,
): MeetingCallPreference => {
  const override = overrideOf(preferences, meeting)
  const botAvailable = isAcceptableMeetingUrl(meeting.meetingLink)
  const wantsBot = override === null ? autoJoinCovers(preferences, person, meeting) : override === "call_participant"
  return {
    calendarEventId: meeting.id,
    effectiveMode: resolveEffectiveMode(preferences.settings.recordingMode, override),
    botAutoJoins: botAvailable && wantsBot,
    botAvailable,
  }
}

/** A timer can't run for much more than 24 days, so a long wait is taken in steps. */
const LONGEST_WAIT_MS = DAY_MINUTES * MINUTE_MS

/** Sends the scheduled bot when the meeting starts, unless the meeting, the schedule or the preference has changed. */
export const sendBotAtStart = (world: World, person: Person, calendarEventId: string): void => {
  const { id: ownerId } = person
  const preferences = world.preferences.of(ownerId)
  const meeting = world.calendar.meetingsOf(person).find(({ id }) => id === calendarEventId)
  if (!meeting?.meetingLink || !preferences.scheduledBots.has(calendarEventId)) return
  const waitMs = Date.parse(meeting.startTime) - world.now()
  if (waitMs > 0) {
    return void world.after(Math.min(waitMs, LONGEST_WAIT_MS), () => sendBotAtStart(world, person, calendarEventId))
  }

  const { meetingLink: link, title } = meeting
  // A bot that the user has removed doesn't come back.
  const wasSent = world.calls.botSessions.some((bot) => bot.ownerId === ownerId && bot.bookedFor === calendarEventId)
  if (wasSent || botAt(world, ownerId, link) || !preferenceFor(preferences, person, meeting).botAutoJoins) return
  const { thread } = world.threads.forMeeting(calendarEventId, { ownerId, title, workspaceId: null })
  sendBot(world, { ownerId, threadId: thread.id, title, link, bookedFor: calendarEventId })
}
