import { SuggestionList } from "../../suggestions/suggestion-list.tsx"
import { useWhisperFeedback } from "../../suggestions/use-whisper-feedback.ts"
import { useWhisperSuggestions } from "../../suggestions/use-whisper-suggestions.ts"
import { useWhisperDetections } from "../../suggestions/whisper-session.ts"

interface Props {
  readonly botSessionId: string
  readonly isWhisperTabActive: boolean
  readonly isCallActive: boolean
}

export const LiveSuggestionsTab = ({ botSessionId, isCallActive, isWhisperTabActive }: Props) => {
  const call = { botSessionId, isCallLive: isCallActive }
  const { dismissedDetectionIds, dismissedSuggestions, dismissSuggestion, isLoading, suggestions } =
    useWhisperSuggestions(call)
  const { feedbackByEntity, submitFeedback } = useWhisperFeedback(call)
  const { detections } = useWhisperDetections(botSessionId, call)
  return (
    <SuggestionList
      botSessionId={botSessionId}
      suggestions={suggestions}
      dismissedSuggestions={dismissedSuggestions}
      detections={detections}
      dismissedDetectionIds={dismissedDetectionIds}
      feedbackByEntity={feedbackByEntity}
      isLoading={isLoading}
      isActive={isCallActive}
      whisperTabActive={isWhisperTabActive}
      onDismiss={(suggestionId) => void dismissSuggestion(suggestionId)}
      onFeedback={(change) => void submitFeedback(change)}
    />
  )
}
