import type { ConversationalAction } from "#web/api/actions/conversational-action.ts"
import type { GatedCall } from "#web/api/threads/approval-decision.ts"
import type { ApprovalOutcome } from "#web/conversation/cards/approval/approval-rules.ts"
import { unansweredReply } from "#web/conversation/cards/question-sequence.ts"
import { latestChipsOf } from "#web/conversation/messages/list/message-rules.ts"
import type { DisplayMessage } from "#web/threads/messages/display-message.ts"

/** By message id. */
export type ApprovalOutcomes = ReadonlyMap<string, ApprovalOutcome>

type Messages = ReadonlyArray<DisplayMessage>

export const SKILL_WRITE_TOOLS: ReadonlySet<string> = new Set([
  "create_skill",
  "update_skill",
  "delete_skill",
  "import_skill",
])

export const isSkillWriteCall = ({ kind, nativeName }: Pick<GatedCall, "kind" | "nativeName">): boolean =>
  kind === "native" && SKILL_WRITE_TOOLS.has(nativeName)

const isRequest = (status: "dismissed" | "pending") => (action: ConversationalAction) =>
  action.type === "approval_request" && action.status === status

export const hasPendingApproval = (messages: Messages): boolean =>
  messages.some(({ actions }) => actions?.some(isRequest("pending")))

/** A new message from the user dismisses a pending request, and that takes precedence over an earlier decision. */
export const shownOutcomes = (outcomes: ApprovalOutcomes, messages: Messages): ApprovalOutcomes => {
  const passedOver = messages.filter(({ actions, id }) => outcomes.has(id) && actions?.some(isRequest("dismissed")))
  if (passedOver.length === 0) return outcomes
  const ids = new Set(passedOver.map(({ id }) => id))
  return new Map([...outcomes].filter(([id]) => !ids.has(id)))
}

/** The assistant can't go on without the user: it has asked for an approval, or asked back. */
export const waitsOnUser = (messages: Messages, outcomes: ApprovalOutcomes, isBusy: boolean): boolean => {
  const reply = unansweredReply(messages)
  if (reply?.actions?.some(isRequest("pending")) && !outcomes.has(reply.id)) return true
  return !isBusy && latestChipsOf(messages)?.action.kind === "clarification"
}
