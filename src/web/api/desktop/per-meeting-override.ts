import { Schema } from "effect"
import { defaulted, nullWhenAbsent } from "#contract/common/field-kinds.ts"
import { OverrideScope, PerMeetingMode, StoredMeetingMode } from "#contract/capture/recording-mode.ts"
import { PathText } from "../common/fields.ts"

/** A calendar event's id, or a series' id. */
export const OverrideKey = PathText.check(Schema.isMaxLength(512))

/** One stored choice of how a meeting is recorded. */
export const PerMeetingOverrideResponse = Schema.Struct({
  calendarEventId: Schema.String,
  mode: StoredMeetingMode,
  scope: defaulted(OverrideScope, "occurrence"),
  seriesId: nullWhenAbsent(Schema.String),
})
export type PerMeetingOverrideResponse = typeof PerMeetingOverrideResponse.Type

export const PerMeetingOverrideInput = Schema.Union([
  Schema.Struct({
    scope: Schema.optionalKey(Schema.Literal("occurrence")),
    calendarEventId: OverrideKey,
    mode: PerMeetingMode,
    seriesId: Schema.optionalKey(Schema.NullOr(OverrideKey)),
  }),
  Schema.Struct({ scope: Schema.Literal("series"), seriesId: OverrideKey, mode: PerMeetingMode }),
])
export type PerMeetingOverrideInput = typeof PerMeetingOverrideInput.Type
