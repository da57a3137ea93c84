import type { SuggestionChipAction } from "#web/api/actions/action-records.ts"
import type { ConversationalAction } from "#web/api/actions/conversational-action.ts"
import type { DisplayMessage } from "#web/threads/messages/display-message.ts"
import { activeQuestionSequence, unansweredReply } from "../../cards/question-sequence.ts"

export const carries = ({ actions }: DisplayMessage, ...types: ReadonlyArray<ConversationalAction["type"]>): boolean =>
  actions?.some(({ type }) => types.includes(type)) ?? false

export const isPendingMessage = ({ id }: DisplayMessage): boolean => id.startsWith("pending-")

/** The message's text is drawn inside its card, which has its own copy and thumbs. */
export const isPromptCard = (message: DisplayMessage, promptCardsEnabled: boolean): boolean =>
  promptCardsEnabled && carries(message, "meeting_companion_card", "live_call_suggestion")

export const hasBubble = (message: DisplayMessage, promptCardsEnabled: boolean): boolean => {
  if (isPromptCard(message, promptCardsEnabled) || carries(message, "run_retry_card")) return false
  const isOnlyAsking = carries(message, "approval_request", "entity_card", "suggestion_chips", "question_sequence")
  return message.content.trim() !== "" || !isOnlyAsking
}

/** "reserved" keeps the room of a row that is about to come, so that the text below doesn't move when it does. */
export type FeedbackRow = "always" | "on-hover" | "reserved" | "none"

export const feedbackRowOf = (
  message: DisplayMessage,
  {
    isGenerating,
    isTarget,
    promptCardsEnabled,
  }: Readonly<Record<"isGenerating" | "isTarget" | "promptCardsEnabled", boolean>>,
): FeedbackRow => {
  if (message.role !== "assistant" || message.content.trim() === "" || isPromptCard(message, promptCardsEnabled))
    return "none"
  if (isPendingMessage(message) || (isTarget && isGenerating)) return "reserved"
  return isTarget ? "always" : "on-hover"
}

/** Chips are drawn only for the latest ask, and questions above the composer. */
export const cardActionsOf = ({ actions, role }: DisplayMessage): ReadonlyArray<ConversationalAction> =>
  role === "assistant" && actions
    ? actions.filter(({ type }) => type !== "suggestion_chips" && type !== "question_sequence")
    : []

/** The reply whose feedback row is always visible. */
export const feedbackTargetOf = (
  messages: ReadonlyArray<DisplayMessage>,
  isInline: (id: string) => boolean,
): string | undefined =>
  messages.findLast(
    (message) => message.role === "assistant" && !carries(message, "live_call_suggestion") && !isInline(message.id),
  )?.id

/** The chips that still wait for an answer. Questions take their place. */
export const latestChipsOf = (
  messages: ReadonlyArray<DisplayMessage>,
): { readonly messageId: string; readonly action: SuggestionChipAction } | null => {
  const reply = activeQuestionSequence(messages) ? null : unansweredReply(messages)
  const action = reply?.actions?.findLast((action) => action.type === "suggestion_chips")
  return reply && action ? { messageId: reply.id, action } : null
}
