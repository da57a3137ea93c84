import { randomUUID } from "node:crypto"
import { MessageId } from "#contract/common/identifiers.ts"
import { deliverToChat } from "../../chat/chat-delivery.ts"
import type { Message, Thread } from "../../threads/thread-store.ts"
import { isoTime } from "../../time.ts"
import type { World } from "../../world.ts"
import type { StoredAutomation, StoredRun } from "../automation-store.ts"
import { MEETING_ENDS } from "../event-types.ts"
import { ownerOf } from "../subjects.ts"
import type { FailurePost } from "./failures.ts"

export const originThreadOf = (world: World, { originThreadId }: StoredAutomation): Thread | undefined =>
  world.threads.all.find(({ id, status }) => id === originThreadId && status === "active")

const isRetryCardOf = (run: StoredRun) => (action: NonNullable<Message["actions"]>[number]) =>
  action.type === "run_retry_card" && action.runId === run.id

const retryCardsOf = (world: World, run: StoredRun) =>
  world.threads.all.flatMap((thread) =>
    thread.messages.filter(({ actions }) => actions?.some(isRetryCardOf(run))).map(({ id }) => ({ thread, id })),
  )

const targetThread = (world: World, automation: StoredAutomation, run: StoredRun): Thread => {
  const { name, ownerId, postTarget } = automation
  if (postTarget === "subject") {
    const { thread } = world.threads.forMeeting(run.subjectKey!, {
      ownerId,
      title: run.subjectLabel!,
      workspaceId: null,
    })
    // The user wouldn't find the message in an archived thread.
    if (thread.status !== "active") world.threads.change(thread, { status: "active" })
    return thread
  }
  if (postTarget === "new") {
    // A retry posts to the thread in which the failure of the earlier attempt was posted.
    const earlier = retryCardsOf(world, run).find(({ thread }) => thread.status === "active")
    return earlier?.thread ?? world.threads.add({ ownerId, title: `${name}: ${run.subjectLabel}` })
  }
  const origin = originThreadOf(world, automation)
  if (origin) return origin
  // The origin thread has been deleted. A new one replaces it, also for later runs.
  const replacement = world.threads.add({ ownerId, title: name })
  world.automations.change(automation, { originThreadId: replacement.id })
  run.replacedOrigin = true
  return replacement
}

type Post = Pick<Message, "content"> & Partial<Message>

const post = (world: World, automation: StoredAutomation, run: StoredRun, thread: Thread, fields: Post): void => {
  const postedBy = {
    automationId: automation.id,
    runId: run.id,
    interventionId: null,
    nameAtPosting: automation.name,
    postedAt: isoTime(world.now()),
  }
  const { id } = world.threads.addMessage(thread, { ...fields, role: "assistant", postedBy })
  Object.assign(run, { threadId: thread.id, threadTitle: thread.title, messageId: MessageId.make(id) })
}

/** Posts a run's reply to its target thread, and to Slack if the automation may use that connector. */
export const postResult = (world: World, automation: StoredAutomation, run: StoredRun, reply: Message): void => {
  const { agendaRef, artifactIds, content, sourceRefs, toolCalls } = reply
  const thread = targetThread(world, automation, run)
  // Calls use the agenda of the meeting's thread, so it is moved there, unless the user already has one there.
  const agenda = world.agendas.all.find(({ id }) => id === agendaRef?.id)
  if (agenda && automation.postTarget === "subject" && !world.agendas.ofThread(thread.id)) {
    world.agendas.moveTo(agenda, thread.id)
  }
  post(world, automation, run, thread, {
    content,
    agendaRef,
    artifactIds,
    sourceRefs,
    toolCalls,
  })

  if (!automation.connectors.includes("slack")) return
  const { eventType, offsetMinutes } = automation.trigger
  const category = eventType === MEETING_ENDS || offsetMinutes > 0 ? "call_summary" : "prep"
  const message = { category, title: `${automation.name}: ${run.subjectLabel}`, body: content, appUrl: null } as const
  if (deliverToChat(world, ownerOf(world, automation), message, run.id)) {
    run.connectorsUsed = [...new Set([...run.connectorsUsed, "slack"])]
  }
}

export const postFailure = (world: World, automation: StoredAutomation, run: StoredRun, failure: FailurePost): void => {
  const [thread, id] = [targetThread(world, automation, run), randomUUID()]
  const about = { runId: run.id, automationId: automation.id, threadId: thread.id, messageId: id }
  const card = { type: "run_retry_card", ...about, ...failure.card, title: failure.title, status: "pending" } as const
  const content = `${automation.name} didn't finish for ${run.subjectLabel}. ${failure.reason}`
  post(world, automation, run, thread, { id, content, actions: [card] })
}

/** Marks all retry cards of the run as completed, wherever it was retried. */
export const completeRetryCards = (world: World, run: StoredRun): void => {
  for (const { id, thread } of retryCardsOf(world, run)) {
    world.threads.changeActions(thread, id, (action) =>
      action.type === "run_retry_card" ? { ...action, status: "completed" } : action,
    )
  }
}
