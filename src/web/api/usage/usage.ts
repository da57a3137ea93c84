import { Schema } from "effect"
import { apiError } from "../common/api-error.ts"

/** The kinds of model work that the backend meters. */
export const UsageOperation = Schema.Literals([
  "chat",
  "ingestion",
  "extraction",
  "whisper_detection",
  "whisper_generation",
  "whisper_decision_gate",
  "whisper_card_gate",
  "whisper_generation_companion",
  "stt",
  "dictation_stt",
  "tts",
  "filler",
  "title_generation",
  "suggestion_generation",
  "agent_action_catch_up",
  "agent_action_what_next",
  "agent_action_lifeline",
  "agent_action_ask_agent",
  "agent_action_detect",
  "meeting_companion_next_move",
  "meeting_companion_catch_up",
  "meeting_companion_turn_ask",
  "meeting_companion_post_meeting",
  "meeting_agenda_tracking",
  "document_image_description",
  "automation",
])
export type UsageOperation = typeof UsageOperation.Type

export const UsagePeriodQuery = Schema.Struct({ start: Schema.String, end: Schema.String })
export type UsagePeriodQuery = typeof UsagePeriodQuery.Type

export const UsageTotals = Schema.Struct({
  tokenCount: Schema.Finite,
  cost: Schema.Finite,
  requestCount: Schema.Finite,
})
export type UsageTotals = typeof UsageTotals.Type

export const DailyUsageView = Schema.Struct({ date: Schema.String, ...UsageTotals.fields })
export type DailyUsageView = typeof DailyUsageView.Type

export const UsageStatsView = Schema.Struct({
  periodStart: Schema.String,
  periodEnd: Schema.String,
  totalTokens: Schema.Finite,
  totalCost: Schema.Finite,
  totalRequests: Schema.Finite,
  byModel: Schema.Record(Schema.String, UsageTotals),
  /** In the backend's order, which may also know newer operations than `UsageOperation`. */
  byOperation: Schema.Record(Schema.String, UsageTotals),
  byDate: Schema.Record(Schema.String, DailyUsageView),
})
export type UsageStatsView = typeof UsageStatsView.Type

export const usageExportFileName = ({ end, start }: UsagePeriodQuery): string =>
  `usage-${start.slice(0, 10)}-to-${end.slice(0, 10)}.csv`

export class UsageQueryFailed extends apiError<UsageQueryFailed>()("UsageQueryFailed", 500) {}

export class InvalidUsagePeriod extends apiError<InvalidUsagePeriod>()("InvalidUsagePeriod", 400) {}
