/*
 * Serves the caller's settings for the bot that joins meetings and keeps the set of meetings it is
 * scheduled for. preferencesIn combines the stored settings with the meetings in a range, both for
 * the client and for the sync. Setting the mode doesn't change the scheduled set, which follows at
 * the next sync. Handlers assign to the caller's preferences directly, so ofCaller has to give the
 * stored object.
 */
import { Effect } from "effect"
import type { TimeRangeParams } from "#web/api/calendar/calendar-meeting.ts"
import { AutoJoinBadRequest } from "#web/api/calls/call-bot-errors.ts"
import { CallBotsGroup } from "#web/api/calls/call-bots-group.ts"
import { meetingsInRange } from "../calendar/own-calendar.ts"
import { serve } from "../serving.ts"
import { preferenceFor, sendBotAtStart } from "./auto-join.ts"
import { overrideOf, type Preferences } from "./preference-store.ts"

/**
 * `enabled` is derived from the mode and not stored, so the two can't disagree.
 */
const toWire = ({ autoJoin }: Preferences) => ({ enabled: autoJoin !== "off", mode: autoJoin })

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
      // A given mode wins over `enabled`. With `enabled` alone, the mode changes only when it is
      // switched on or off: true turns "off" into "all_meetings" but keeps any other mode.
      if (mode) preferences.autoJoin = mode
      else if (enabled === undefined) return yield* new AutoJoinBadRequest({ message: "Give enabled or mode." })
      else if (enabled !== toWire(preferences).enabled) preferences.autoJoin = enabled ? "all_meetings" : "off"
      return toWire(preferences)
    }),
    syncAutoJoinMeetings: Effect.fnUntraced(function* () {
      const preferences = yield* world.preferences.ofCaller
      const before = preferences.scheduledBots
      const wanted = (yield* preferencesIn({})).filter((one) => one.botAutoJoins).map((one) => one.calendarEventId)
      const added = wanted.filter((id) => !before.has(id))
      // If b, c and d are wanted and a, b and c were scheduled, only d is added. Then 3 - 1 = 2
      // are unchanged and 3 - 2 = 1 is cancelled.
      const unchanged = wanted.length - added.length
      // Assigns a new set instead of editing the old one, because `before` is still needed for the
      // cancelled count.
      preferences.scheduledBots = new Set(wanted)
      // Meetings that were already scheduled are skipped, as an earlier sync made this call for
      // them.
      for (const id of added) sendBotAtStart(world, yield* world.people.caller, id)
      return { scheduled: added.length, cancelled: before.size - unchanged, unchanged, reconciled: 0 }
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
        // Deleting an id that isn't scheduled does nothing and is still answered with ok. The next
        // sync schedules the meeting again if its preference still asks for a bot.
        scheduledBots.delete(payload.calendarEventId)
        return { ok: true }
      }),
    cancelAllScheduledBots: () =>
      Effect.map(world.preferences.ofCaller, ({ scheduledBots }) => {
        // Read before clearing, or the count would be 0.
        const cancelledCount = scheduledBots.size
        scheduledBots.clear()
        return { cancelledCount }
      }),
  }
})
