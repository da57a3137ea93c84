import type { AutomationSummary } from "#web/api/automations/automation.ts"

export type LastEndedRun =
  | { readonly kind: "none" }
  | { readonly kind: "ended"; readonly runId: string; readonly attempt: number | undefined }

type Summaries = ReadonlyArray<AutomationSummary>

/** Undefined for an automation that isn't listed. Only a read says which attempt ended; a live event doesn't. */
export const lastEndedRunOf = (shown: Summaries, read: Summaries, automationId: string): LastEndedRun | undefined => {
  const summaryIn = (summaries: Summaries) => summaries.find(({ automation }) => automation.id === automationId)
  const summary = summaryIn(shown)
  if (!summary) return undefined
  const { lastRun } = summary
  if (!lastRun?.endedAt) return { kind: "none" }
  const readRun = summaryIn(read)?.lastRun
  const isRead = readRun?.id === lastRun.id && readRun.endedAt?.getTime() === lastRun.endedAt.getTime()
  return { kind: "ended", runId: lastRun.id, attempt: isRead ? readRun.attempt : undefined }
}

/** `covered` is the last end that the tools used are known to include. Each new end causes one read. */
export const nextToolsUsedCoverage = (
  covered: LastEndedRun | undefined,
  latest: LastEndedRun | undefined,
): { readonly covered: LastEndedRun | undefined; readonly reread: boolean } => {
  if (!covered || latest?.kind !== "ended") return { covered: latest ?? covered, reread: false }
  if (covered.kind === "none" || covered.runId !== latest.runId) return { covered: latest, reread: true }
  const attempt = latest.attempt ?? covered.attempt
  return { covered: { ...latest, attempt }, reread: covered.attempt !== undefined && covered.attempt !== attempt }
}
