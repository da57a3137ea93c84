/*
 * Carries a run from the queue through an attempt to its outcome. startRun queues a new run and
 * retryRun puts an existing one back; both then leave the work to a timer and return at once. An
 * attempt first checks that the run may still go ahead, then lets the assistant answer the
 * automation's instructions in the run's own unlisted thread, and finally posts the reply or the
 * failure. All steps change the same StoredRun object in place, and the run may be deleted while
 * the assistant works, so this is checked again after the turn.
 */
import { clipped } from "#contract/common/text.ts"
import { AUTOMATION_RUN_STALE_MS } from "#web/api/automations/automation-run.ts"
import { isConnectorProvider } from "#web/api/connectors/connector-provider.ts"
import type { TurnEnding } from "../../assistant/turns/generate-reply.ts"
import { closeApprovals, runTurn } from "../../assistant/turns/run-turn.ts"
import { invocableSkills } from "../../skills/invocable-skills.ts"
import type { Thread } from "../../threads/thread-store.ts"
import type { World } from "../../world.ts"
import type { StoredAutomation, StoredRun } from "../automation-store.ts"
import { isUsable } from "../connector-states.ts"
import { meetingsFor, ownerOf, type Subject } from "../subjects.ts"
import { connectorMissing, type Failure, failureOfTurn, STOPPED, SUBJECT_GONE, TIMED_OUT } from "./failures.ts"
import { completeRetryCards, postFailure, postResult } from "./posting.ts"

const SUMMARY_MAX = 140

export const runThreadOf = (world: World, { runThreadId }: StoredRun): Thread | undefined =>
  world.threads.all.find(({ id }) => id === runThreadId)

/** The first line of a reply, without its Markdown. */
const summaryOfReply = (content: string): string => {
  // Trimming first keeps a leading blank line from becoming the summary. "**Ines** is
  // coming.\n\nAsk about seats." gives "Ines is coming."
  const line = content
    .trim()
    .split("\n", 1)[0]!
    .replace(/^#+ |[*_`\\]/g, "")
  return line.length > SUMMARY_MAX ? `${clipped(line, SUMMARY_MAX - 1)}…` : line
}

const openRunThread = (world: World, automation: StoredAutomation, run: StoredRun): Thread => {
  const title = `${automation.name}: ${run.subjectLabel}`
  // A retry goes on in the thread of the earlier attempt, as long as that thread still exists.
  const thread = runThreadOf(world, run) ?? world.threads.add({ ownerId: run.ownerId, title, isUnlisted: true })
  run.runThreadId = thread.id
  return thread
}

/** Returns null if the turn took too long and was stopped. */
const askAssistant = async (world: World, thread: Thread, content: string): Promise<TurnEnding | null> => {
  // The limit and a cancellation from elsewhere both end the turn as "canceled", so this flag
  // tells them apart.
  let isTimedOut = false
  const cancelLimit = world.after(AUTOMATION_RUN_STALE_MS, () => {
    isTimedOut = true
    world.assistant.runningIn(thread.id)?.end({ _tag: "canceled" })
  })
  const ending = await runTurn(world, thread, { content, operation: "automation" })
  cancelLimit()
  // If the turn ended in another way although the limit was reached, that ending still counts.
  return isTimedOut && ending.outcome === "canceled" ? null : ending
}

const noteWork = (world: World, run: StoredRun, ending: Extract<TurnEnding, { outcome: "completed" }>): void => {
  const { artifacts, message, providers, skillId } = ending
  // Overwrites the list, so it has to run before postResult, which adds Slack to it.
  run.connectorsUsed = providers.filter(isConnectorProvider)
  run.skillsUsed = invocableSkills(world, run.ownerId).flatMap(({ id, name }) => (id === skillId ? [name] : []))
  run.artifacts = [
    ...(message.agendaRef ? [{ kind: "agenda", id: message.agendaRef.id } as const] : []),
    ...artifacts.map(({ id }) => ({ kind: "document", id }) as const),
  ]
}

const attempt = async (world: World, automation: StoredAutomation, run: StoredRun): Promise<void> => {
  // Compares by identity: the store has to keep this same object for as long as the run exists.
  const isDeleted = () => !world.automations.runs.includes(run)
  const fail = ({ post, ...verdict }: Failure) => {
    if (post) postFailure(world, automation, run, post)
    world.automations.endRun(automation, run, { outcome: "failed", ...verdict })
  }
  if (isDeleted()) return
  // Switching an automation off stops only first attempts that nobody asked for; manual runs and
  // retries still go ahead.
  const wasAskedFor = run.kind === "manual" || run.attempt > 1
  if (!automation.enabled && !wasAskedFor) return fail(STOPPED)

  world.automations.beginAttempt(run)
  // The trigger's filter isn't applied here. A meeting that no longer matches it still runs, but
  // one that was removed or declined doesn't.
  if (!meetingsFor(world, automation).some(({ id }) => id === run.subjectKey)) return fail(SUBJECT_GONE)
  const required = automation.requiredConnectors?.filter(isConnectorProvider)
  const missing = required?.find((id) => !isUsable(world, ownerOf(world, automation), id))
  if (missing) return fail(connectorMissing(missing))

  const thread = openRunThread(world, automation, run)
  const ending = await askAssistant(world, thread, automation.instructions)
  if (isDeleted()) return
  if (ending === null) return fail(TIMED_OUT)
  const failure = failureOfTurn(world, ending)
  // Discards held tool calls: if one were approved later, the retry would make the same call a second time.
  closeApprovals(world, thread, { status: "completed", resolution: "blocked" })
  // Also noted if the completed turn counts as a failure, so that a failed run still shows what it
  // used.
  if (ending.outcome === "completed") noteWork(world, run, ending)
  if (failure || ending.outcome !== "completed") return fail(failure ?? STOPPED)
  // Posting comes first because it stores the thread and message ids on the run.
  postResult(world, automation, run, ending.message)
  world.automations.endRun(automation, run, { outcome: "succeeded", summary: summaryOfReply(ending.message.content) })
}

/**
 * The timer's cancel function is dropped, so a queued attempt can't be withdrawn. It finds out for
 * itself whether its run was deleted.
 */
const attemptLater = (world: World, automation: StoredAutomation, run: StoredRun): void =>
  void world.after(world.automations.queueMs, () => void attempt(world, automation, run))

export const subjectFields = ({ meeting, subjectAt }: Subject) => ({
  subjectKey: meeting.id,
  subjectLabel: meeting.title,
  subjectAt,
})

export const startRun = (world: World, automation: StoredAutomation, subject: Subject, kind: StoredRun["kind"]) => {
  // A scheduled run must keep the exact planned time: the schedule recognises a meeting's run by
  // it and would otherwise start another one.
  const targetAt = kind === "scheduled" ? subject.runsAt : new Date(world.now())
  const run = world.automations.queueRun(automation, { kind, targetAt, ...subjectFields(subject) })
  attemptLater(world, automation, run)
  return run
}

export const retryRun = (world: World, automation: StoredAutomation, run: StoredRun): void => {
  // Completed cards keep their type and run id, so the next post can still find the earlier thread
  // through them.
  completeRetryCards(world, run)
  world.automations.requeueRun(run)
  attemptLater(world, automation, run)
}
