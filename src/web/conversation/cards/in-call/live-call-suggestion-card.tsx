/*
 * Presents a suggested answer together with the quoted words that prompted it, and registers the
 * suggestion with the impressions hook. It keeps no rating or copied state: those controls come
 * from the caller and pass straight through to the guidance card.
 */
import { useMemo, useState } from "react"
import type { LiveCallSuggestionAction } from "#web/api/actions/action-records.ts"
import { GuidanceCard, type GuidanceCardProps } from "#web/companion/guidance/guidance-card.tsx"
import { detectionCategoryLabel } from "#web/companion/suggestions/suggestion-labels.ts"
import { useSuggestionImpressions } from "#web/companion/suggestions/use-suggestion-impressions.ts"
import { CARD_WIDTH } from "../card-parts.tsx"

/**
 * Taken from the guidance card's own props, so the types can't drift apart from what the spread
 * below hands over.
 */
type Controls = Pick<GuidanceCardProps, "copy" | "feedback" | "onTellMeMore" | "tellMeMoreDisabled">

interface LiveCallSuggestionCardProps extends Controls {
  readonly action: LiveCallSuggestionAction
  readonly content: string
  readonly timestamp?: Date | string | undefined
}

/** What to say to a question or an objection that was heard in the call. */
export const LiveCallSuggestionCard = ({ action, content, timestamp, ...controls }: LiveCallSuggestionCardProps) => {
  // A null quotedContext leaves out the whole context line, the speaker included.
  const { botSessionId, category, quotedContext, quotedSpeaker, suggestionId } = action
  const [firstDrawnAt] = useState(() => new Date())
  // Rebuilt when an id changes, so a render for new text or a new vote hands the hook the same
  // array.
  const suggestions = useMemo(() => [{ suggestionId, botSessionId: botSessionId ?? "" }], [suggestionId, botSessionId])
  useSuggestionImpressions({ suggestions, enabled: true, surfaceVisible: true })
  return (
    <div className={CARD_WIDTH}>
      <GuidanceCard
        {...controls}
        eyebrow={detectionCategoryLabel(category)}
        timestamp={timestamp ?? firstDrawnAt}
        contextLine={
          quotedContext === null ? undefined : { text: quotedContext, speaker: quotedSpeaker, provenance: "quoted" }
        }
      >
        <p dir="auto" className="whitespace-pre-line">
          {content}
        </p>
      </GuidanceCard>
    </div>
  )
}
