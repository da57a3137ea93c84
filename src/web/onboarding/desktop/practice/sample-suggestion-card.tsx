/*
 * Shows the sample detection and suggestion in the companion's suggestion list; the caller holds
 * the dismissed state, and passing it as true empties both lists.
 */
import { useState } from "react"
import { SuggestionList } from "#web/companion/suggestions/suggestion-list.tsx"
import { SAMPLE_DETECTION, SAMPLE_SUGGESTION } from "./practice-script.ts"

interface Props {
  readonly isDismissed: boolean
  readonly onDismiss: () => void
}

/** The sample suggestion, stamped with the current time so that it reads as new. */
export const SampleSuggestionCard = ({ isDismissed, onDismiss }: Props) => {
  // Taken once at the first render, so later renders don't move the time forward.
  const [now] = useState(() => new Date().toISOString())
  return (
    <div data-testid="sample-whisper-card">
      <SuggestionList
        suggestions={isDismissed ? [] : [{ ...SAMPLE_SUGGESTION, timestamp: now }]}
        detections={isDismissed ? [] : [{ ...SAMPLE_DETECTION, detectedAt: now }]}
        isLoading={false}
        isActive
        botSessionId={SAMPLE_SUGGESTION.botSessionId}
        whisperTabActive
        onDismiss={onDismiss}
      />
    </div>
  )
}
