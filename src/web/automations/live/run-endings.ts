/*
 * Holds how runs ended according to live events, and lays these endings over runs and summaries
 * that were read earlier. The add and drop functions produce the next map for one shared atom, and
 * return the same map when nothing changes. Whoever applies endings passes the time of the read,
 * and only an ending received after it counts. A later read therefore takes over by itself,
 * without the ending being removed.
 */
import { Schema } from "effect"
import { Atom } from "effect/reactivity"
import type { AutomationId, RunId } from "#web/api/automations/automation-ids.ts"
import { type AutomationRun, AutomationRunFailureCode } from "#web/api/automations/automation-run.ts"
import type { AutomationBadge, AutomationSummary } from "#web/api/automations/automation.ts"
import type { RunEnding as Ending } from "#web/api/threads/thread-events.ts"

const KEPT_ENDINGS = 100

/** How a run ended, according to a live event. It is applied on top of older reads. */
export interface RunEnding {
  readonly automationId: AutomationId
  readonly runId: RunId
  readonly ending: Ending
  /** By this computer's clock, like the times of reads. */
  readonly receivedAt: number
}

/** By run id, oldest first. */
export type RunEndings = ReadonlyMap<string, RunEnding>

export const automationRunEndingsAtom = Atom.make<RunEndings>(new Map())

/** Idempotent: several listeners add the same event, and the first ending of a run is kept. */
export const addRunEnding = (endings: RunEndings, added: RunEnding): RunEndings =>
  endings.has(added.runId) ? endings : new Map([...endings, [added.runId, added] as const].slice(-KEPT_ENDINGS))

/**
 * Filtering keeps the order of insertion, on which the limit in `addRunEnding` relies to discard
 * the oldest.
 */
export const dropRunEnding = (endings: RunEndings, runId: string): RunEndings =>
  endings.has(runId) ? new Map([...endings].filter(([id]) => id !== runId)) : endings

/** By automation id. */
export const latestEndingPerAutomation = (endings: RunEndings, readAt: number): ReadonlyMap<string, RunEnding> =>
  new Map(
    [...endings.values()]
      .filter(({ receivedAt }) => receivedAt > readAt)
      .toSorted((one, other) => one.receivedAt - other.receivedAt)
      .map((ended) => [ended.automationId, ended]),
  )

const isKnownCode = Schema.is(AutomationRunFailureCode)

/**
 * An event may carry a code that the schema doesn't know. It is left out, so the run counts as
 * failed without a code.
 */
export const runFailureCode = (ending: Ending): AutomationRunFailureCode | undefined =>
  ending.outcome === "failed" && isKnownCode(ending.failureCode) ? ending.failureCode : undefined

/**
 * The earlier code is taken off first, or it would survive a success or an unknown code.
 */
const withEnding = ({ failureCode: _earlier, ...run }: AutomationRun, { ending, receivedAt }: RunEnding) => {
  const failureCode = runFailureCode(ending)
  const { outcome, summary } = ending
  return { ...run, outcome, summary, ...(failureCode && { failureCode }), endedAt: new Date(receivedAt) }
}

/** `since` is when the run was read. */
export const applyEndingToRun = (run: AutomationRun, endings: RunEndings, since: number): AutomationRun => {
  // A run that was read with an end time keeps what the read said.
  const ended = endings.get(run.id)
  return !run.endedAt && ended && ended.receivedAt > since ? withEnding(run, ended) : run
}

/**
 * Being off outranks any outcome. Of the failures, only "needs_approval" has a badge of its own.
 */
export const badgeAfterEnding = ({ automation }: AutomationSummary, ending: Ending): AutomationBadge => {
  if (!automation.enabled) return "off"
  if (ending.outcome === "succeeded") return "on"
  return ending.failureCode === "needs_approval" ? "needs_approval" : "failed"
}

export const lastRunAfterEnding = ({ automation, lastRun }: AutomationSummary, ended: RunEnding): AutomationRun => {
  if (lastRun?.id === ended.runId) return withEnding(lastRun, ended)
  const at = new Date(ended.receivedAt)
  // The summary had a different last run or none, so a run is put together from the automation's
  // own data. The ending carries no start time, so the time of receipt stands in for target, start
  // and end alike.
  const unseenRun: AutomationRun = {
    id: ended.runId,
    organizationId: automation.organizationId,
    userId: automation.userId,
    automationId: automation.id,
    triggerKind: automation.trigger.kind,
    eventType: automation.trigger.eventType,
    kind: "scheduled",
    targetAt: at,
    startedAt: at,
    attempt: 0,
    attemptBase: 0,
    replacedOrigin: false,
    artifacts: [],
    connectorsUsed: [],
    skillsUsed: [],
  }
  return withEnding(unseenRun, ended)
}

/** `latest` is from `latestEndingPerAutomation`. */
export const applyRunEnding = (
  summary: AutomationSummary,
  latest: ReadonlyMap<string, RunEnding>,
): AutomationSummary => {
  const ended = latest.get(summary.automation.id)
  if (!ended) return summary
  const badge = badgeAfterEnding(summary, ended.ending)
  return { ...summary, running: false, badge, lastRun: lastRunAfterEnding(summary, ended) }
}
