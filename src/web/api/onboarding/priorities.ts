/*
 * Defines the answer about a new user's progress with their first priorities, and separately a
 * suggested meeting with an error for the calendar. Three priorities share the shape of
 * `PriorityState`, and the lists beside them add detail for skills and connectors.
 */
import { Schema } from "effect"
import { readableItems } from "#contract/common/readable-items.ts"
import { NullableText } from "#contract/common/field-kinds.ts"
import { internalError } from "../common/api-error.ts"

/**
 * The schema doesn't tie the times to `outcome`, so a reader must check each for null even if the
 * outcome is "finished".
 */
export const PriorityState = Schema.Struct({
  outcome: Schema.Literals(["not_reached", "reached", "skipped", "finished"]),
  reachedAt: NullableText,
  endedAt: NullableText,
})
export type PriorityState = typeof PriorityState.Type

export const SkillResultState = Schema.Struct({ skill: Schema.String, result: Schema.Literals(["tried", "skipped"]) })
export type SkillResultState = typeof SkillResultState.Type

export const ConnectorState = Schema.Struct({ provider: Schema.String, connected: Schema.Boolean })
export type ConnectorState = typeof ConnectorState.Type

/**
 * `connectors` is the progress with that priority, while `liveConnectors` has the connection state
 * by provider. `liveConnectors` is a plain array, so a single invalid item makes the whole answer
 * fail to decode.
 */
export const PrioritiesRead = Schema.Struct({
  onCall: PriorityState,
  connectors: PriorityState,
  skills: PriorityState,
  skillResults: readableItems(SkillResultState),
  liveConnectors: Schema.Array(ConnectorState),
  updateDealsRunning: Schema.Boolean,
})
export type PrioritiesRead = typeof PrioritiesRead.Type

/** A meeting that the backend suggests for trying out the assistant on a call. */
export const ProspectMeeting = Schema.Struct({
  eventId: Schema.String,
  title: Schema.String,
  start: Schema.Date,
  timePhrase: Schema.String,
  clockTime: Schema.String,
})
export type ProspectMeeting = typeof ProspectMeeting.Type

export class ProspectCalendarUnreadable extends internalError<ProspectCalendarUnreadable>()(
  "ProspectCalendarUnreadable",
) {}
