import { Effect } from "effect"
import { OverrideTargetIsSeries } from "#contract/backend/backend-errors.ts"
import type { OverrideScope, PerMeetingOverride } from "#contract/capture/recording-mode.ts"
import { DesktopShellGroup } from "#web/api/desktop/desktop-shell-group.ts"
import type { PerMeetingOverrideInput, PerMeetingOverrideResponse } from "#web/api/desktop/per-meeting-override.ts"
import { serve } from "../serving.ts"

const keyOf = (override: PerMeetingOverride) =>
  override.scope === "series" ? override.seriesId : override.calendarEventId

const toWire = (override: PerMeetingOverride): PerMeetingOverrideResponse => ({
  ...override,
  calendarEventId: keyOf(override),
})

/** Setting or clearing a series also removes the overrides of its single occurrences. */
const without = (overrides: ReadonlyArray<PerMeetingOverride>, key: string, scope: OverrideScope | undefined) =>
  overrides.filter((override) => {
    const isOfSeries = scope !== "occurrence" && override.seriesId === key
    const isOccurrence = scope !== "series" && override.scope === "occurrence" && override.calendarEventId === key
    return !isOfSeries && !isOccurrence
  })

export const overrideHandlers = serve(DesktopShellGroup, ({ world }) => {
  const overrideFrom = Effect.fnUntraced(function* (input: PerMeetingOverrideInput) {
    if (input.scope === "series") return input
    const { calendarEventId, mode } = input
    const meetings = world.calendar.meetingsOf(yield* world.people.caller)
    if (meetings.some(({ seriesId }) => seriesId === calendarEventId)) {
      return yield* new OverrideTargetIsSeries({ message: "This meeting can only be set for its whole series." })
    }
    const seriesId = input.seriesId ?? meetings.find(({ id }) => id === calendarEventId)?.seriesId ?? null
    return { scope: "occurrence", calendarEventId, seriesId, mode } as const
  })
  return {
    listPerMeetingOverrides: () => Effect.map(world.preferences.ofCaller, ({ overrides }) => overrides.map(toWire)),
    setPerMeetingOverride: Effect.fnUntraced(function* ({ payload }) {
      const override = yield* overrideFrom(payload)
      const preferences = yield* world.preferences.ofCaller
      preferences.overrides = [...without(preferences.overrides, keyOf(override), override.scope), override]
      return toWire(override)
    }),
    clearPerMeetingOverride: ({ params, query }) =>
      Effect.map(world.preferences.ofCaller, (preferences) => {
        preferences.overrides = without(preferences.overrides, params.overrideKey, query.scope)
        return { ok: true }
      }),
  }
})
