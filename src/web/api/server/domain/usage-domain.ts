/*
 * Declares the schemas for metered model usage: what is written, what is read back, and the totals
 * built from it per model, operation, day or period. Writing and reading share one set of fields,
 * so the two forms can't drift apart there.
 */
import { Schema } from "effect"
import { defaulted } from "#contract/common/field-kinds.ts"
import { OrganizationId, UserId } from "#contract/common/identifiers.ts"
import { apiError } from "../../common/api-error.ts"
import { DailyUsageView, UsageOperation, UsageStatsView, UsageTotals } from "../../usage/usage.ts"

/**
 * A plain object of fields, not a schema, so that it can be spread into both record structs.
 * `totalTokens` is supplied by the writer; nothing here adds up the prompt and completion tokens.
 */
const metered = {
  userId: UserId,
  organizationId: OrganizationId,
  model: Schema.String,
  operation: UsageOperation,
  promptTokens: Schema.Finite,
  completionTokens: Schema.Finite,
  totalTokens: Schema.Finite,
  cost: Schema.Finite,
  metadata: Schema.optionalKey(Schema.JsonObject),
}

export const NewUsageRecord = Schema.Struct({
  ...metered,
  cachedInputTokens: defaulted(Schema.Finite, 0),
  audioDurationSeconds: Schema.optionalKey(Schema.Finite),
  charactersProcessed: Schema.optionalKey(Schema.Finite),
})
export type NewUsageRecord = typeof NewUsageRecord.Type

/**
 * Cached tokens, audio seconds and character counts exist on NewUsageRecord but not here, so code
 * that reads a UsageRecord can't rely on them.
 */
export const UsageRecord = Schema.Struct({ id: Schema.String, ...metered, timestamp: Schema.Date })
export type UsageRecord = typeof UsageRecord.Type

/**
 * ModelUsage and OperationUsage are the same schema, so the type checker won't notice if one is
 * passed for the other.
 */
export const ModelUsage = UsageTotals
export type ModelUsage = typeof ModelUsage.Type

export const OperationUsage = UsageTotals
export type OperationUsage = typeof OperationUsage.Type

export const DailyUsage = DailyUsageView
export type DailyUsage = typeof DailyUsage.Type

export const UsageStats = Schema.Struct({ ...UsageStatsView.fields, periodStart: Schema.Date, periodEnd: Schema.Date })
export type UsageStats = typeof UsageStats.Type

/**
 * The order of `start` and `end` isn't checked.
 */
export const TimePeriod = Schema.Struct({ start: Schema.Date, end: Schema.Date })
export type TimePeriod = typeof TimePeriod.Type

export const MetricsRow = Schema.Struct({
  model: Schema.String,
  operation: UsageOperation,
  totalTokens: Schema.Finite,
  totalCost: Schema.Finite,
  requestCount: Schema.Finite,
  totalAudioDurationSeconds: Schema.optionalKey(Schema.Finite),
  totalCharactersProcessed: Schema.optionalKey(Schema.Finite),
})
export type MetricsRow = typeof MetricsRow.Type

export class TrackingFailed extends apiError<TrackingFailed>()("TrackingFailed", 500) {}
