import { Effect } from "effect"
import type { MeetingCallPreference } from "#contract/meetings/call-preference.ts"
import { isAcceptableMeetingUrl } from "#contract/meeting-link/meeting-key.ts"
import { resolveEffectiveMode } from "#contract/capture/recording-mode.ts"
import type { CalendarMeeting, TimeRangeParams } from "#web/api/calendar/calendar-meeting.ts"
import { AutoJoinBadRequest } from "#web/api/calls/call-bot-errors.ts"
import { CallBotsGroup } from "#web/api/calls/call-bots-group.ts"
import { meetingsInRange } from "../calendar/own-calendar.ts"
import { isColleague, type Person } from "../people/people-store.ts"
import { serve } from "../serving.ts"
import { overrideOf, type Preferences } from "./preference-store.ts"

const autoJoinCovers = ({ autoJoin, settings }: Preferences, person: Person, { participants }: CalendarMeeting) => {
  if (settings.recordingMode === "notetaker") return false
  if (autoJoin === "external_only")
    return participants.some(({ email, resource }) => !resource && !isColleague(person, email))
  return autoJoin === "all_meetings"
}

/** A choice for the meeting or its series comes before the settings of the account. */
const preferenceFor = (preferences: Preferences, person: Person, meeting: CalendarMeeting): MeetingCallPreference => {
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

const toWire = ({ autoJoin }: Preferences) => ({ enabled: autoJoin !== "off", mode: autoJoin })

/** Bots are booked and cancelled here, but a booked one doesn't enter its call: only `joinCall` sends one. */
export const autoJoinHandlers = serve(CallBotsGroup, ({ world }) => {
  const preferencesIn = Effect.fnUntraced(function* (range: TimeRangeParams) {
    const person = yield* world.people.caller
    const meetings = yield* meetingsInRange(world, range)
    return meetings.map((meeting) => preferenceFor(world.preferences.of(person.id), person, meeting))
  })

  return {
    getMeetingCallPreferences: ({ query }) => Effect.map(preferencesIn(query), (meetings) => ({ meetings })),
    getAutoJoinPreference: () => Effect.map(world.preferences.ofCaller, toWire),
    setAutoJoinPreference: Effect.fnUntraced(function* ({ payload: { enabled, mode } }) {
      const preferences = yield* world.preferences.ofCaller
      if (mode) preferences.autoJoin = mode
      else if (enabled === undefined) return yield* new AutoJoinBadRequest({ message: "Give enabled or mode." })
      else if (enabled !== toWire(preferences).enabled) preferences.autoJoin = enabled ? "all_meetings" : "off"
      return toWire(preferences)
    }),
    syncAutoJoinMeetings: Effect.fnUntraced(function* () {
      const preferences = yield* world.preferences.ofCaller
      const before = preferences.scheduledBots
      const wanted = (yield* preferencesIn({})).filter((one) => one.botAutoJoins).map((one) => one.calendarEventId)
      const unchanged = wanted.filter((id) => before.has(id)).length
      preferences.scheduledBots = new Set(wanted)
      return { scheduled: wanted.length - unchanged, cancelled: before.size - unchanged, unchanged, reconciled: 0 }
    }),
    listCpOverrideEvents: () =>
      Effect.map(world.people.caller, (person) => ({
        callParticipantEventIds: world.calendar
          .meetingsOf(person)
          .filter((meeting) => overrideOf(world.preferences.of(person.id), meeting) === "call_participant")
          .map(({ id }) => id),
      })),
    cancelScheduledBot: ({ payload }) =>
      Effect.map(world.preferences.ofCaller, ({ scheduledBots }) => {
        scheduledBots.delete(payload.calendarEventId)
        return { ok: true }
      }),
    cancelAllScheduledBots: () =>
      Effect.map(world.preferences.ofCaller, ({ scheduledBots }) => {
        const cancelledCount = scheduledBots.size
        scheduledBots.clear()
        return { cancelledCount }
      }),
  }
})
