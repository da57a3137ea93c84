/*
 * Decides whether Run now is blocked, by weighing the summary against a run started here that the
 * summary may not include yet.
 */
import type { AutomationRun } from "#web/api/automations/automation-run.ts"
import type { AutomationSummary } from "#web/api/automations/automation.ts"

/** A run that this page started, which the summary may not show yet. */
export type RunStart = { readonly phase: "requested" } | { readonly phase: "opened"; readonly run: AutomationRun }

export const isRunNowBlocked = ({ badge, lastRun, running }: AutomationSummary, runStart: RunStart | null): boolean => {
  if (runStart?.phase === "requested") return true
  if (runStart && !runStart.run.endedAt) {
    const { id, startedAt } = runStart.run
    // A later start also shows that the summary has caught up. For a run started at 10, a last run
    // from 20 accounts for it, while one from 1 is still the older state and keeps the block.
    const isAccountedFor = lastRun !== undefined && (lastRun.id === id || lastRun.startedAt > startedAt)
    if (!isAccountedFor) return true
  }
  // The last run's end is checked as well, because a paused automation can have the badge "off"
  // while its run still goes on.
  return running || badge === "queued" || (lastRun !== undefined && !lastRun.endedAt)
}
