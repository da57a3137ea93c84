import type { MetadataEvent } from "#web/api/agent/agent-stream-event.ts"
import type { DisplayMessage } from "#web/threads/messages/display-message.ts"
import { traceOfTurn, type TurnWork } from "./agent-display.ts"
import type { UserTurn } from "./agent-requests.ts"
import type { TurnOwner } from "./turn-ownership.ts"

let pendingCount = 0

export const pendingUserMessageOf = (
  { attachments, content, modality }: UserTurn,
  id: number | string = ++pendingCount,
): DisplayMessage => ({
  id: `pending-${id}`,
  role: "user",
  content,
  modality,
  attachments: attachments.length
    ? attachments.map(({ contentRecordId, filename }) => ({ contentRecordId, filename }))
    : null,
})

export const newestReplyOf = (messages: ReadonlyArray<DisplayMessage>): DisplayMessage | undefined =>
  messages.findLast(({ role }) => role === "assistant")

interface FinishedTurn {
  readonly content: string
  readonly metadata: MetadataEvent | undefined
  readonly owner: TurnOwner
  readonly work: TurnWork
  /** The newest stored reply when the user's turn was sent. */
  readonly replyIdAtSend: string | undefined
}

/** The reply to show until the stored `messages` hold it. Null when they do already, or it has nothing to show. */
export const pendingReplyOf = (
  { content, metadata, owner, replyIdAtSend, work }: FinishedTurn,
  messages: ReadonlyArray<DisplayMessage>,
  now: number,
): DisplayMessage | null => {
  // While a lost stream is being recovered, a reload may bring the reply first, and what was posted after it.
  const before = ({ id, role }: DisplayMessage) => (owner === "attach" ? role === "user" : id === replyIdAtSend)
  const since = messages.slice(messages.findLastIndex(before) + 1)
  if (since.some((stored) => stored.role === "assistant" && stored.content && content.endsWith(stored.content)))
    return null

  const actions = (["suggestion_chips", "question_sequence"] as const).flatMap(
    (wanted) => metadata?.actions?.findLast(({ type }) => type === wanted) ?? [],
  )
  if (content === "" && (actions.length === 0 || owner === "attach")) return null
  return {
    id: `pending-assistant-${now}`,
    role: "assistant",
    content,
    ...(actions.length > 0 && { actions }),
    // Without it the trace above the text would vanish until the reply is stored, and the text would jump twice.
    ...(work.turnWorkItems.length > 0 && traceOfTurn(work)),
  }
}

/** The newest stored question, to retry a turn that this page didn't send. The backend has the text of its files. */
export const storedTurnOf = (messages: ReadonlyArray<DisplayMessage>): UserTurn | null => {
  const asked = messages.findLast(({ content, role }) => role === "user" && content.trim() !== "")
  if (!asked) return null
  const attachments = (asked.attachments ?? []).map((file) => Object.assign({ extractedText: "" }, file))
  return { content: asked.content, modality: "text", attachments }
}
