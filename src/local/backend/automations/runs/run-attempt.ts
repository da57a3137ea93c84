import { AUTOMATION_RUN_STALE_MS, type AutomationRunFailureCode } from "#web/api/automations/automation-run.ts"
import type { CalendarMeeting } from "#web/api/calendar/calendar-meeting.ts"
import { CONNECTOR_PROVIDER_LABELS, isConnectorProvider } from "#web/api/connectors/connector-provider.ts"
import type { TurnEnding } from "../../assistant/turns/generate-reply.ts"
import { runTurn } from "../../assistant/turns/run-turn.ts"
import { invocableSkills } from "../../skills/invocable-skills.ts"
import type { Thread } from "../../threads/thread-store.ts"
import type { World } from "../../world.ts"
import type { StoredAutomation, StoredRun } from "../automation-store.ts"
import { isUsable } from "../connector-states.ts"
import { meetingsFor, ownerOf, type Subject } from "../subjects.ts"
import { completeRetryCards, type FailurePost, postFailure, postResult } from "./posting.ts"

const SUMMARY_MAX = 140

interface Failure {
  readonly failureCode: AutomationRunFailureCode
  /** The run pages read the connector or the tool out of it. */
  readonly summary: string
  /** Absent when a retry is not for the user to be asked about. */
  readonly post?: FailurePost
}

const STOPPED: Failure = { failureCode: "stopped", summary: "stopped" }

export const runThreadOf = (world: World, { runThreadId }: StoredRun): Thread | undefined =>
  world.threads.all.find(({ id }) => id === runThreadId)

const runPrompt = (instructions: string, meetingTitle: string): string => `${instructions}\n\nMeeting: ${meetingTitle}`

/** The first line of a reply, without its Markdown. */
const summaryOfReply = (content: string): string => {
  const line = content
    .trim()
    .split("\n", 1)[0]!
    .replace(/^#+ |[*_`]/g, "")
  return line.length > SUMMARY_MAX ? `${line.slice(0, SUMMARY_MAX - 1).trimEnd()}…` : line
}

const retryPost = (title: string, body: string, tool?: string): FailurePost => ({
  title,
  body,
  card: { kind: "retry", ...(tool && { tool }) },
})

const missingConnector = (world: World, automation: StoredAutomation, { title }: CalendarMeeting): Failure | null => {
  const connector = automation.requiredConnectors
    ?.filter(isConnectorProvider)
    .find((id) => !isUsable(world, ownerOf(world, automation), id))
  if (!connector) return null
  const label = CONNECTOR_PROVIDER_LABELS[connector]
  return {
    failureCode: "connector_missing",
    summary: `connector missing: ${connector}`,
    post: {
      title: `Reconnect ${label}`,
      body: `${automation.name} didn't run for ${title}, because it needs ${label}.`,
      card: { kind: "reconnect", connector },
    },
  }
}

/** Null when it took too long, and has been stopped. */
const askAssistant = async (world: World, automation: StoredAutomation, run: StoredRun, meeting: CalendarMeeting) => {
  const title = `${automation.name}: ${meeting.title}`
  const thread = runThreadOf(world, run) ?? world.threads.add({ ownerId: run.ownerId, title, isUnlisted: true })
  run.runThreadId = thread.id
  let isTimedOut = false
  const cancelLimit = world.after(AUTOMATION_RUN_STALE_MS, () => {
    isTimedOut = true
    world.assistant.runningIn(thread.id)?.end({ _tag: "canceled" })
  })
  const content = runPrompt(automation.instructions, meeting.title)
  const ending = await runTurn(world, thread, { content, operation: "automation" })
  cancelLimit()
  return isTimedOut && ending.outcome === "canceled" ? null : ending
}

const noteWork = (world: World, run: StoredRun, ending: Extract<TurnEnding, { outcome: "completed" }>): void => {
  const { artifacts, message, providers, skillId } = ending
  run.connectorsUsed = providers.filter(isConnectorProvider)
  run.skillsUsed = invocableSkills(world, run.ownerId).flatMap(({ id, name }) => (id === skillId ? [name] : []))
  run.artifacts = [
    ...(message.agendaRef ? [{ kind: "agenda", id: message.agendaRef.id } as const] : []),
    ...artifacts.map(({ id }) => ({ kind: "document", id }) as const),
  ]
}

const attempt = async (world: World, automation: StoredAutomation, run: StoredRun): Promise<void> => {
  const isDeleted = () => !world.automations.runs.includes(run)
  const fail = ({ post, ...verdict }: Failure) => {
    if (post) postFailure(world, automation, run, post)
    world.automations.endRun(automation, run, { outcome: "failed", ...verdict })
  }
  if (isDeleted()) return
  const wasAskedFor = run.kind === "manual" || run.attempt > 1
  if (!automation.enabled && !wasAskedFor) return fail(STOPPED)

  world.automations.beginAttempt(run)
  const meeting = meetingsFor(world, automation).find(({ id }) => id === run.subjectKey)
  if (!meeting) return fail({ failureCode: "subject_not_identified", summary: "subject not identified" })
  const missing = missingConnector(world, automation, meeting)
  if (missing) return fail(missing)

  const ending = await askAssistant(world, automation, run, meeting)
  if (isDeleted()) return
  const unfinished = `${automation.name} didn't finish for ${meeting.title}.`
  if (ending === null) {
    return fail({
      failureCode: "generation_failed",
      summary: "ran out of time",
      post: retryPost("Ran out of time", unfinished),
    })
  }
  if (ending.outcome === "canceled") return fail(STOPPED)
  if (ending.outcome === "failed") {
    return fail({
      failureCode: "attempts_exhausted",
      summary: ending.reason,
      post: retryPost("Couldn't finish", unfinished),
    })
  }

  noteWork(world, run, ending)
  const held = world.assistant.checkpoints.get(ending.message.id)?.call
  if (held) {
    const tool = `mcp__${held.provider}__${held.nativeName}`
    const body = `${unfinished} It needs your approval for a tool of ${held.connector}. Allow the tool in the connector's settings, then retry.`
    return fail({
      failureCode: "needs_approval",
      summary: `needs approval: ${tool}`,
      post: retryPost("Needs approval", body, tool),
    })
  }
  postResult(world, automation, run, ending.message)
  world.automations.endRun(automation, run, { outcome: "succeeded", summary: summaryOfReply(ending.message.content) })
}

const attemptLater = (world: World, automation: StoredAutomation, run: StoredRun): void =>
  void world.after(world.automations.queueMs, () => void attempt(world, automation, run))

export const subjectFields = ({ meeting, subjectAt }: Subject) => ({
  subjectKey: meeting.id,
  subjectLabel: meeting.title,
  subjectAt,
})

export const startRun = (world: World, automation: StoredAutomation, subject: Subject, kind: StoredRun["kind"]) => {
  const targetAt = kind === "scheduled" ? subject.runsAt : new Date(world.now())
  const run = world.automations.queueRun(automation, { kind, targetAt, ...subjectFields(subject) })
  attemptLater(world, automation, run)
  return run
}

export const retryRun = (world: World, automation: StoredAutomation, run: StoredRun): void => {
  completeRetryCards(world, run)
  world.automations.requeueRun(run)
  attemptLater(world, automation, run)
}
