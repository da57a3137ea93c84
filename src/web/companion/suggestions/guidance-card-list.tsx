/*
 * Draws a call's pending detections and its suggestions as one list of guidance cards, the pending
 * ones first. The list model decides what is pending, which detection a suggestion answers and
 * what its thumbs do. Each entry becomes an id, an accessible name and a card, and CardStack keys,
 * labels and animates them. Loading and an empty list have views of their own.
 */
import type { DetectionEvent } from "#web/api/assistance/whisper-events.ts"
import { FeedbackThumbs } from "../guidance/feedback-thumbs.tsx"
import { type ContextLine, GuidanceCard, GuidanceThinkingCard } from "../guidance/guidance-card.tsx"
import { CardStack } from "./card-stack.tsx"
import { NoSuggestions, SuggestionsLoading } from "./no-suggestions.tsx"
import { detectionCategoryLabel, suggestionTypeLabel } from "./suggestion-labels.ts"
import {
  type GuidanceCardListProps,
  pendingItemName,
  suggestionItemName,
  useSuggestionListModel,
} from "./suggestion-list-model.ts"

const quoteOf = ({ quote, speaker }: DetectionEvent): ContextLine => ({ text: quote, speaker, provenance: "quoted" })

export const GuidanceCardList = (props: GuidanceCardListProps) => {
  // Runs ahead of the loading return, since React needs the same hooks in each render.
  const { detectionOf, pending, thumbsOf } = useSuggestionListModel(props)
  if (props.isLoading) return <SuggestionsLoading />

  const pendingCards = pending.map((detection) => {
    const thumbs = thumbsOf("detection", detection.id)
    const card = (
      <GuidanceThinkingCard
        eyebrow={detectionCategoryLabel(detection.category)}
        contextLine={quoteOf(detection)}
        footer={thumbs && <FeedbackThumbs {...thumbs} />}
      />
    )
    return { id: detection.id, name: pendingItemName(detection), card }
  })
  const suggestionCards = props.suggestions.map((suggestion) => {
    const detection = detectionOf(suggestion)
    const card = (
      <GuidanceCard
        eyebrow={suggestionTypeLabel(suggestion.type)}
        timestamp={suggestion.timestamp}
        contextLine={detection && quoteOf(detection)}
        feedback={thumbsOf("suggestion", suggestion.id)}
      >
        {suggestion.content}
      </GuidanceCard>
    )
    return { id: suggestion.id, name: suggestionItemName(suggestion), card }
  })

  // When the last card goes, the notice replaces the whole stack at once, so that card doesn't
  // fade.
  const cards = [...pendingCards, ...suggestionCards]
  return cards.length === 0 ? (
    <NoSuggestions isCallLive={props.isActive} />
  ) : (
    <CardStack label="Suggestions" cards={cards} />
  )
}
