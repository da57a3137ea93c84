/*
 * Puts together what the user sees of an automation: its trigger and target in words, its state as
 * a badge, its last run and the upcoming ones. It changes nothing and works everything out anew on
 * each call.
 */
import type { AutomationBadge, AutomationSummary } from "#web/api/automations/automation.ts"
import type { World } from "../world.ts"
import type { StoredAutomation, StoredRun } from "./automation-store.ts"
import { TARGET_IN_WORDS, triggerInWords } from "./automation-words.ts"
import { originThreadOf } from "./runs/posting.ts"
import { upcomingRunsOf } from "./subjects.ts"

const isRunning = ({ attemptStartedAt, endedAt }: StoredRun) => attemptStartedAt !== undefined && !endedAt

const badgeOf = ({ enabled }: StoredAutomation, runs: ReadonlyArray<StoredRun>): AutomationBadge => {
  // The order decides: "off" hides a run that is still going, and an unfinished run hides the
  // outcome of the last one. Without any runs the badge is "on".
  if (!enabled) return "off"
  if (runs.some(isRunning)) return "running"
  if (runs.some(({ endedAt }) => !endedAt)) return "queued"
  if (runs[0]?.outcome !== "failed") return "on"
  return runs[0].failureCode === "needs_approval" ? "needs_approval" : "failed"
}

export const summaryOf = (world: World, automation: StoredAutomation): AutomationSummary => {
  const runs = world.automations.runsOf(automation)
  // A deleted or archived origin thread gives undefined, and the description then has no
  // targetThread.
  const target = automation.postTarget === "origin" ? originThreadOf(world, automation) : undefined
  return {
    automation,
    description: {
      triggerInWords: triggerInWords(automation.trigger),
      targetInWords: TARGET_IN_WORDS[automation.postTarget],
      ...(target && { targetThread: { id: target.id, title: target.title } }),
    },
    badge: badgeOf(automation, runs),
    unread: automation.isUnread,
    running: runs.some(isRunning),
    ...(runs[0] && { lastRun: runs[0] }),
    upcoming: upcomingRunsOf(world, automation),
  }
}
