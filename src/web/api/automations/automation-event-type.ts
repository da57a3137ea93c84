import { Schema } from "effect"
import { readableItems } from "#contract/common/readable-items.ts"

export const EventTypeAttribute = Schema.Struct({
  name: Schema.String,
  label: Schema.String,
  kind: Schema.Literals(["string", "number", "boolean"]),
  values: Schema.Array(Schema.String),
  valueLabels: Schema.Record(Schema.String, Schema.String),
}).check(
  Schema.makeFilter(
    ({ valueLabels, values }) =>
      values.every((value) => Object.hasOwn(valueLabels, value)) || "every value needs a label",
  ),
)
export type EventTypeAttribute = typeof EventTypeAttribute.Type

export const AutomationEventType = Schema.Struct({
  eventType: Schema.String,
  feature: Schema.String,
  description: Schema.String,
  available: Schema.Boolean,
  unavailableCopy: Schema.String,
  attributes: readableItems(EventTypeAttribute),
})
export type AutomationEventType = typeof AutomationEventType.Type
