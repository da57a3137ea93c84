import { Schema } from "effect"
import { UuidText } from "#contract/common/field-kinds.ts"

export const AutomationId = UuidText.pipe(Schema.brand("AutomationId"))
export type AutomationId = typeof AutomationId.Type

export const RunId = UuidText.pipe(Schema.brand("RunId"))
export type RunId = typeof RunId.Type

export const InterventionId = UuidText.pipe(Schema.brand("InterventionId"))
export type InterventionId = typeof InterventionId.Type
