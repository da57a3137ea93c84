import { useMemo } from "react"
import type { LiveCallSuggestionAction } from "#web/api/actions/action-records.ts"
import { useStableHandlers } from "#web/base/use-stable-handlers.ts"
import type { Thumb } from "#web/companion/guidance/feedback-thumbs.tsx"
import { feedbackEntityKey } from "#web/companion/suggestions/feedback-rows.ts"
import { useWhisperFeedback } from "#web/companion/suggestions/use-whisper-feedback.ts"

const SUGGESTION_PREFIX = feedbackEntityKey("suggestion", "")

interface Options {
  readonly sessionId: string | null
  readonly isLive: boolean
  readonly send: (text: string) => boolean
}

/** The thumbs and "Tell me more" under the live suggestions in a thread. */
export const useSuggestionHandlers = ({ isLive, send, sessionId }: Options) => {
  const { feedbackByEntity, submitFeedback } = useWhisperFeedback({ botSessionId: sessionId, isCallLive: isLive })
  const liveCallSuggestionFeedback = useMemo((): ReadonlyMap<string, Thumb> => {
    const scores = [...feedbackByEntity].filter(([key]) => key.startsWith(SUGGESTION_PREFIX))
    return new Map(
      scores.map(([key, score]) => [key.slice(SUGGESTION_PREFIX.length), score === "thumbs_up" ? "up" : "down"]),
    )
  }, [feedbackByEntity])

  const handlers = useStableHandlers({
    onLiveCallSuggestionFeedback: (
      { botSessionId, suggestionId }: LiveCallSuggestionAction,
      thumb: Thumb | undefined,
    ): void =>
      void submitFeedback({
        entityId: suggestionId,
        entityType: "suggestion",
        score: thumb && (thumb === "up" ? "thumbs_up" : "thumbs_down"),
        botSessionId,
      }),
    onLiveCallSuggestionTellMeMore: ({ quotedContext }: LiveCallSuggestionAction, text: string): void =>
      void send(`Tell me more about: "${quotedContext ?? text}"`),
  })
  return { liveCallSuggestionFeedback, ...handlers }
}
