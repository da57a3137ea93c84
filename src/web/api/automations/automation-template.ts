import { Schema } from "effect"
import { ConnectorProvider } from "../connectors/connector-provider.ts"
import { AutomationTrigger } from "./automation-trigger.ts"
import { PostTarget } from "./automation.ts"

/** A number that the user may change in a template. `sets` names the fields of the trigger that follow it. */
export const TemplateAdjustment = Schema.Struct({
  name: Schema.String,
  default: Schema.Finite,
  sets: Schema.Array(Schema.String),
})
export type TemplateAdjustment = typeof TemplateAdjustment.Type

export const AutomationTemplate = Schema.Struct({
  id: Schema.String,
  name: Schema.String,
  description: Schema.String,
  triggerInWords: Schema.String,
  defaultTrigger: Schema.optionalKey(AutomationTrigger),
  adjustments: Schema.Array(TemplateAdjustment),
  postTarget: PostTarget,
  suggestedConnectors: Schema.Array(Schema.String),
  requiredConnectors: Schema.optionalKey(Schema.Array(ConnectorProvider)),
  instructions: Schema.String,
  skillBody: Schema.optionalKey(Schema.String),
})
export type AutomationTemplate = typeof AutomationTemplate.Type
