import type { QuestionSequenceAction } from "#web/api/actions/action-records.ts"
import { QUESTIONS_ABANDONED_EVENT } from "#web/api/actions/action-events.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import type { DisplayMessage } from "#web/threads/messages/display-message.ts"

export const WRITE_OWN_ANSWER_LABEL = "Write my own answer"

export type SequenceAnswer =
  | { readonly kind: "option"; readonly option: string }
  | { readonly kind: "written"; readonly text: string }

/** On one line: in the submitted text, a line break begins the next question. */
export const answerText = (answer: SequenceAnswer | undefined): string => {
  if (answer?.kind !== "written") return answer?.option ?? ""
  return answer.text
    .split(/[\r\n]+/)
    .flatMap((line) => line.trim() || [])
    .join(" ")
}

export const isAnswerComplete = (answer: SequenceAnswer | undefined): boolean =>
  answer?.kind === "option" || answerText(answer) !== ""

export const formatSequenceAnswers = (
  { questions }: QuestionSequenceAction,
  answers: ReadonlyArray<SequenceAnswer | undefined>,
): string => questions.map(({ prompt }, index) => `${index + 1}. ${prompt}\n- ${answerText(answers[index])}`).join("\n")

const isLiveSuggestion = ({ actions }: DisplayMessage) => actions?.some(({ type }) => type === "live_call_suggestion")

/** The assistant's last message, unless the user has written since. Live suggestions interrupt nothing. */
export const unansweredReply = (messages: ReadonlyArray<DisplayMessage>): DisplayMessage | null => {
  const last = messages.findLast(
    (message) => message.role === "user" || (message.role === "assistant" && !isLiveSuggestion(message)),
  )
  return last?.role === "assistant" ? last : null
}

export const activeQuestionSequence = (messages: ReadonlyArray<DisplayMessage>): QuestionSequenceAction | null =>
  unansweredReply(messages)?.actions?.findLast((action) => action.type === "question_sequence") ?? null

/** The same for a pending reply and its stored message, so that a card keeps its answers when one replaces the other. */
export const questionSequenceKey = ({ questions }: QuestionSequenceAction): string =>
  JSON.stringify(questions.map(({ options, prompt }) => [prompt, options]))

/** The user wrote a message of their own while the questions were open. */
export const trackQuestionSequenceAbandoned = ({ questions }: QuestionSequenceAction): void =>
  getAnalytics().trackEvent(QUESTIONS_ABANDONED_EVENT, { question_count: questions.length })
