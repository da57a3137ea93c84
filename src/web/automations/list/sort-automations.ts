import type { AutomationSummary } from "#web/api/automations/automation.ts"

export type AutomationSort = "next_run" | "name"

const collator = new Intl.Collator("en")

const byName = (one: AutomationSummary, other: AutomationSummary): number =>
  collator.compare(one.automation.name, other.automation.name)

/** Infinity without a known run, which sorts last. */
const nextRunTime = ({ upcoming }: AutomationSummary): number =>
  Math.min(...(upcoming.known ? upcoming.runs : []).map(({ runsAt }) => runsAt.getTime()))

const byNextRun = (one: AutomationSummary, other: AutomationSummary): number => {
  const [oneTime, otherTime] = [nextRunTime(one), nextRunTime(other)]
  return oneTime === otherTime ? byName(one, other) : oneTime - otherTime
}

export const sortAutomations = (summaries: ReadonlyArray<AutomationSummary>, sort: AutomationSort) =>
  summaries.toSorted(sort === "name" ? byName : byNextRun)
