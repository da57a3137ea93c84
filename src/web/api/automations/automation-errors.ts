import { Schema } from "effect"
import { TriggerBounds } from "./automation-trigger.ts"

export const AutomationValidationReason = Schema.Literals([
  "name_taken",
  "name_empty",
  "name_length",
  "instructions_length",
  "target_kind_mismatch",
  "trigger_bounds",
  "connector_not_connected",
  "source_not_connected",
  "required_connector_not_held",
])
export type AutomationValidationReason = typeof AutomationValidationReason.Type

export class AutomationsNotFound extends Schema.TaggedError<AutomationsNotFound>()(
  "AutomationsNotFound",
  {},
  { httpApiStatus: 404 },
) {}

export class AutomationsUnavailable extends Schema.TaggedError<AutomationsUnavailable>()(
  "AutomationsUnavailable",
  {},
  { httpApiStatus: 503 },
) {}

export class AutomationsSubjectNeeded extends Schema.TaggedError<AutomationsSubjectNeeded>()(
  "AutomationsSubjectNeeded",
  {},
  { httpApiStatus: 409 },
) {}

export class AutomationsRunInProgress extends Schema.TaggedError<AutomationsRunInProgress>()(
  "AutomationsRunInProgress",
  {},
  { httpApiStatus: 409 },
) {}

export class InvalidCardAction extends Schema.TaggedError<InvalidCardAction>()(
  "InvalidCardAction",
  {},
  { httpApiStatus: 400 },
) {}

/** `connectors` are the ones that make the automation invalid. */
export class InvalidAutomation extends Schema.TaggedError<InvalidAutomation>()(
  "InvalidAutomation",
  {
    reason: AutomationValidationReason,
    bounds: Schema.optionalKey(TriggerBounds),
    connectors: Schema.optionalKey(Schema.Array(Schema.String)),
  },
  { httpApiStatus: 400 },
) {}
