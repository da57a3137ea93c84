/*
 * Answers the usage report and its CSV export from one shared step, which checks the period and
 * then reads the caller's entries in it. An invalid period fails before the store is read.
 */
import { Effect } from "effect"
import { CurrentUser } from "#web/api/common/authorization.ts"
import { UsageGroup } from "#web/api/usage/usage-group.ts"
import { InvalidUsagePeriod, type UsagePeriodQuery } from "#web/api/usage/usage.ts"
import { serve } from "../serving.ts"
import { isoTime } from "../time.ts"
import { usageCsv, usageReport } from "./usage-report.ts"

export const usageHandlers = serve(UsageGroup, ({ world }) => {
  const usageIn = Effect.fnUntraced(function* (period: UsagePeriodQuery) {
    const [from, to] = [Date.parse(period.start), Date.parse(period.end)]
    // Also false if one of them isn't a valid date.
    if (!(from <= to)) return yield* new InvalidUsagePeriod({ message: "The period needs a start and a later end." })
    // The store compares times as strings, so the bounds go through `isoTime`, like an entry's
    // default `at`, instead of staying as the client wrote them.
    const [start, end] = [isoTime(from), isoTime(to)]
    return { start, end, entries: world.usage.between((yield* CurrentUser).id, start, end) }
  })
  return {
    getUserUsage: ({ query }) =>
      Effect.map(usageIn(query), ({ end, entries, start }) => usageReport(entries, start, end)),
    exportUsage: ({ query }) => Effect.map(usageIn(query), ({ entries }) => usageCsv(entries)),
  }
})
