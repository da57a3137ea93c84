import type { UsagePeriodQuery } from "#web/api/usage/usage.ts"

/** Calendar days in the browser's time zone, so the start keeps its clock time over a daylight saving change. */
export const lastThirtyDays = (end: Date): UsagePeriodQuery => {
  const start = new Date(end)
  start.setDate(start.getDate() - 30)
  return { start: start.toISOString(), end: end.toISOString() }
}

export const formatUsageCount = (count: number): string => count.toLocaleString("en-US")

export const formatUsageCost = (dollars: number): string => `$${dollars.toFixed(4)}`
