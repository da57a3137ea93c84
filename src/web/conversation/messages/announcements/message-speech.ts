import { markdownPlainText } from "#design-system/markdown/markdown-plain-text.ts"
import type { ConversationalAction } from "#web/api/actions/conversational-action.ts"
import { detectionCategoryLabel } from "#web/companion/suggestions/suggestion-labels.ts"
import type { DisplayMessage } from "#web/threads/messages/display-message.ts"
import { approvalHeadline } from "../../cards/approval/approval-rules.ts"
import { COMPANION_CARD_LABELS } from "../../cards/in-call/prompt-card-lines.ts"

/** What stands above the message's text when that is drawn as a card. */
const headingOf = (action: ConversationalAction): string => {
  if (action.type === "live_call_suggestion") return detectionCategoryLabel(action.category)
  return action.type === "meeting_companion_card" ? COMPANION_CARD_LABELS[action.cardKind] : ""
}

const cardSpeech = (action: ConversationalAction): string => {
  if (action.type === "question_sequence") {
    return `Question 1 of ${action.questions.length}: ${action.questions[0]!.prompt}`
  }
  if (action.type === "approval_request") return action.status === "pending" ? approvalHeadline(action) : ""
  return "title" in action ? action.title : ""
}

/** How a new message is read out: its text, and what each of its cards is about. */
export const messageSpeech = ({ actions, content, role }: DisplayMessage): string => {
  const text = role === "assistant" && content.trim() !== "" ? markdownPlainText(content) : content
  const cards = actions ?? []
  // The heading of a card that is still being written announces nothing yet.
  const headings = text.trim() === "" ? [] : cards.map(headingOf)
  return [...headings, text, ...cards.map(cardSpeech)].filter((line) => line.trim() !== "").join("\n")
}
