import type { QuickAction } from "../actions/quick-actions.ts"
import type { NoticeHandler } from "../actions/use-on-call-actions.ts"
import {
  catchUpOpeningAnswer,
  helpMeRespondAnswer,
  minutesSince,
  notYetAnswer,
  type ThinContextAnswer,
  type Topics,
  whatNextMetaLine,
} from "./thin-answers.ts"
import type { TranscriptPresence } from "./use-transcript-presence.ts"

export interface ThinContext {
  /** Null unless the call is live and its session known. */
  readonly presence: TranscriptPresence | null
  readonly topics: Topics
  readonly callStartedAt: string | null
  readonly runQuickAction: (action: QuickAction, onNotice?: NoticeHandler) => boolean
}

interface RouteContext extends ThinContext {
  readonly beginThinContextMessage: () => (answer: ThinContextAnswer) => void
}

/** "routed" and "dropped": its quick action did or didn't start. "none": the prompt is left to the caller. */
export type LivePromptRoute = "routed" | "dropped" | "answered" | "none"

/** `toAnswer` gets an answer that has no card, and gives null to leave it to the quick action. */
const runWithThinAnswer = (
  action: QuickAction,
  { beginThinContextMessage, runQuickAction }: RouteContext,
  toAnswer: (...notice: Parameters<NoticeHandler>) => ThinContextAnswer | null,
): LivePromptRoute => {
  const deliver = beginThinContextMessage()
  const hasStarted = runQuickAction(action, (text, reason) => {
    const answer = toAnswer(text, reason)
    if (answer) deliver(answer)
    return answer !== null
  })
  return hasStarted ? "routed" : "dropped"
}

export const routeLivePrompt = ({ key }: { readonly key: string }, context: RouteContext): LivePromptRoute => {
  const { beginThinContextMessage, callStartedAt, presence, topics } = context
  if (key === "what-next") {
    const metaLine = whatNextMetaLine(topics, minutesSince(callStartedAt))
    return runWithThinAnswer(key, context, (text) => helpMeRespondAnswer(metaLine, text))
  }
  if (presence === null || presence === "hasTranscript") return "none"
  if (key === "catch-up") {
    return runWithThinAnswer(key, context, (_, reason) =>
      reason === "no_transcript" ? catchUpOpeningAnswer(topics) : null,
    )
  }
  if (key !== "tell-me-what-to-say" || presence !== "empty") return "none"
  beginThinContextMessage()(notYetAnswer(topics))
  return "answered"
}
