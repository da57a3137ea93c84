import type { ApprovalRequestAction } from "#web/api/actions/action-records.ts"
import type { Modality } from "#web/api/common/modality.ts"
import type { MessageAttachmentInput } from "#web/api/threads/message-input.ts"
import type { UsageOperation } from "#web/api/usage/usage.ts"
import type { Thread } from "../../threads/thread-store.ts"
import type { World } from "../../world.ts"
import { answer } from "../intents/intents.ts"
import { generateReply, type RunningTurn, type TurnEnding } from "./generate-reply.ts"
import type { TurnPlan } from "./switches.ts"
import type { Turn } from "./turn.ts"

export interface TurnRequest {
  /** If it is empty, the assistant opens the conversation. */
  readonly content: string
  readonly modality?: Modality
  readonly attachments?: ReadonlyArray<MessageAttachmentInput> | null
  readonly userTimezone?: string | undefined
  /** The operation under which usage is recorded. Defaults to "chat". */
  readonly operation?: UsageOperation
}

export const newTurn = (world: World, thread: Thread, text: string, timeZone: string | undefined): Turn => ({
  world,
  thread,
  person: world.people.byId.get(thread.ownerId)!,
  text: text.trim(),
  timeZone,
  steps: [],
})

/** Discards the tool calls that wait for approval in the thread, and stores the outcome on their cards. */
export const closeApprovals = (
  world: World,
  thread: Thread,
  outcome: Pick<ApprovalRequestAction, "status"> & Partial<Pick<ApprovalRequestAction, "resolution">>,
): void => {
  for (const message of thread.messages.filter(({ id }) => world.assistant.checkpoints.delete(id))) {
    world.threads.changeActions(thread, message.id, (action) =>
      action.type === "approval_request" ? { ...action, ...outcome } : action,
    )
  }
}

const storeQuestion = (world: World, thread: Thread, request: TurnRequest): void => {
  const { content, modality = "text" } = request
  const files = request.attachments ?? []
  if (content.trim() === "" && files.length === 0) return
  const attachments = files.map(({ contentRecordId, filename }) => ({ contentRecordId, filename }))
  world.assistant.keepAttachments(thread.id, files)
  closeApprovals(world, thread, { status: "dismissed" })
  // "Try again" sends the unanswered question again, which must not be stored twice.
  const last = thread.messages.at(-1)
  const isRepeated = last?.role === "user" && last.content === content
  if (isRepeated && JSON.stringify(last.attachments ?? []) === JSON.stringify(attachments)) return
  world.threads.addMessage(thread, { role: "user", content, modality, attachments: files.length ? attachments : null })
}

/** Stores the user's message and starts the reply. The caller must ensure that no other turn runs in the thread. */
export const startTurn = (
  world: World,
  thread: Thread,
  request: TurnRequest,
  plan: TurnPlan = world.assistant.switches.takePlan(),
): RunningTurn => {
  storeQuestion(world, thread, request)
  return generateReply(newTurn(world, thread, request.content, request.userTimezone), answer, request, plan)
}

/** For turns that the backend starts itself, such as an automation's. Waits for a turn that runs in the thread. */
export const runTurn = async (world: World, thread: Thread, request: TurnRequest): Promise<TurnEnding> => {
  const running = world.assistant.runningIn(thread.id)
  if (!running) return startTurn(world, thread, request).ended
  await running.ended
  return runTurn(world, thread, request)
}
