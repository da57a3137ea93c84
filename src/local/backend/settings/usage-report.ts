/*
 * Turns usage entries into a report, with totals overall and by model, operation and day, or into
 * CSV text. Neither filters by user or period, so the caller must select the entries first.
 */
import { Array as Arrays, Record } from "effect"
import type { UsageStatsView, UsageTotals } from "#web/api/usage/usage.ts"
import type { UsageEntry } from "./usage-store.ts"

const totalsOf = (entries: ReadonlyArray<UsageEntry>): UsageTotals => ({
  tokenCount: entries.reduce((sum, entry) => sum + entry.promptTokens + entry.completionTokens, 0),
  cost: entries.reduce((sum, { cost }) => sum + cost, 0),
  requestCount: entries.length,
})

/**
 * The period's ends are only copied into the answer. They don't limit which entries count.
 */
export const usageReport = (
  entries: ReadonlyArray<UsageEntry>,
  periodStart: string,
  periodEnd: string,
): UsageStatsView => {
  // Only keys that occur get a group, so a day without requests is missing from `byDate` instead
  // of showing zeros. An entry at `2025-05-02T10:00:00.000Z` falls under `2025-05-02`.
  const totalsBy = (keyOf: (entry: UsageEntry) => string) => Record.map(Arrays.groupBy(entries, keyOf), totalsOf)
  const { cost, requestCount, tokenCount } = totalsOf(entries)
  return {
    periodStart,
    periodEnd,
    totalTokens: tokenCount,
    totalCost: cost,
    totalRequests: requestCount,
    byModel: totalsBy(({ model }) => model),
    byOperation: totalsBy(({ operation }) => operation),
    byDate: Record.map(
      totalsBy(({ at }) => at.slice(0, 10)),
      (totals, date) => ({ date, ...totals }),
    ),
  }
}

/** One row per request. No field contains text from users, so nothing needs quoting. */
export const usageCsv = (entries: ReadonlyArray<UsageEntry>): string =>
  [
    ["timestamp", "model", "operation", "prompt_tokens", "completion_tokens", "total_tokens", "cost_usd"],
    ...entries.map(({ at, completionTokens, cost, model, operation, promptTokens }) => [
      at,
      model,
      operation,
      promptTokens,
      completionTokens,
      promptTokens + completionTokens,
      cost.toFixed(6),
    ]),
  ]
    .map((row) => `${row.join(",")}\r\n`)
    .join("")
