import type { DisplayMessage } from "#web/threads/messages/display-message.ts"
import { CALL_BOT_PRIMARY_ACTION, type Gap, gapPromptMessage } from "./gap-rules.ts"
import { thinAnswerText, type ThinContextAnswer } from "./thin-answers.ts"

export type RepairStatus = "active" | "actioned" | "dismissed"

/** When and where in the thread a prompt was pressed. */
export interface Firing {
  readonly id: string
  readonly fireOrder: number
  readonly firedAt: string
  /** The stored messages at that time. */
  readonly anchorMessageIds: ReadonlyArray<string>
  /** They were still loading. */
  readonly anchorPending: boolean
}

export interface RepairMessage extends Firing {
  readonly kind: "repair"
  readonly variant: Gap
  readonly status: RepairStatus
}

/** Shown among a thread's messages, but never stored. */
export type InThreadMessage =
  | RepairMessage
  | (Firing & { readonly kind: "thinContext"; readonly answer: ThinContextAnswer })

export type InThreadMessages = ReadonlyArray<InThreadMessage>

const isActiveRepair = (message: InThreadMessage): message is RepairMessage =>
  message.kind === "repair" && message.status === "active"

/** The same list when no active repair prompt is chosen. */
export const updateActiveRepairPrompts = (
  messages: InThreadMessages,
  isChosen: (prompt: RepairMessage) => boolean,
  statusOf: (prompt: RepairMessage) => RepairStatus,
): InThreadMessages => {
  const changes = (message: InThreadMessage): message is RepairMessage => isActiveRepair(message) && isChosen(message)
  if (!messages.some(changes)) return messages
  return messages.map((message) => (changes(message) ? { ...message, status: statusOf(message) } : message))
}

export interface CallSituation {
  readonly gapVariant: Gap | null
  readonly captureLive: boolean
  readonly isMeetingLive: boolean
}

/** Ends the repair prompts that no longer fit: "actioned" where the repair has taken effect, whoever made it. */
export const settleRepairPrompts = (
  messages: InThreadMessages,
  { captureLive, gapVariant, isMeetingLive }: CallSituation,
): InThreadMessages => {
  const isObsolete = (message: InThreadMessage) => isActiveRepair(message) && message.variant !== "paused"
  const kept = isMeetingLive || !messages.some(isObsolete) ? messages : messages.filter((one) => !isObsolete(one))
  const neededAction = isMeetingLive && gapVariant !== null ? CALL_BOT_PRIMARY_ACTION[gapVariant] : null
  const hasWorked = ({ variant }: RepairMessage) =>
    CALL_BOT_PRIMARY_ACTION[variant] === "remove" ? gapVariant === "removed" : gapVariant === null && captureLive
  return updateActiveRepairPrompts(
    kept,
    ({ variant }) => CALL_BOT_PRIMARY_ACTION[variant] !== neededAction,
    (prompt) => (hasWorked(prompt) ? "actioned" : "dismissed"),
  )
}

const asDisplayMessage = (message: InThreadMessage): DisplayMessage => ({
  id: message.id,
  role: "assistant",
  content: message.kind === "repair" ? gapPromptMessage(message.variant) : thinAnswerText(message.answer),
  createdAt: message.firedAt,
})

/** Each goes after the newest of its anchors that is still there, or before everything when none is. */
export const interleaveInThreadMessages = (
  messages: ReadonlyArray<DisplayMessage>,
  inThread: InThreadMessages,
): ReadonlyArray<DisplayMessage> => {
  if (inThread.length === 0) return messages
  const ids = new Set(messages.map(({ id }) => id))
  const byAnchor = Map.groupBy(inThread, ({ anchorMessageIds }) => anchorMessageIds.findLast((id) => ids.has(id)))
  const placedAfter = (id: string | undefined) => byAnchor.get(id)?.map(asDisplayMessage) ?? []
  return [...placedAfter(undefined), ...messages.flatMap((message) => [message, ...placedAfter(message.id)])]
}
