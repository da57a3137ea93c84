/*
 * Draws the older list: pending detections, then open suggestions, then a section of dismissed
 * ones that is closed at first. The list model supplies the pending detections, the detection
 * behind each suggestion and the thumbs. Both kinds of suggestion go through the same card, and a
 * null dismiss handler is what marks one as dismissed. CardStack animates both stacks, while the
 * open or closed state of the dismissed section is kept here.
 */
import { useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { Badge } from "#design-system/status/badge.tsx"
import { Spinner } from "#design-system/status/spinner.tsx"
import { cn } from "#design-system/styles/cn.ts"
import type { DetectionEvent, SuggestionEvent } from "#web/api/assistance/whisper-events.ts"
import { localClockTime } from "../clock-time.ts"
import { FeedbackThumbs, type ThumbsProps } from "../guidance/feedback-thumbs.tsx"
import { CardStack } from "./card-stack.tsx"
import { NoSuggestions, SuggestionsLoading } from "./no-suggestions.tsx"
import { detectionCategoryLabel, suggestionTypeLabel } from "./suggestion-labels.ts"
import {
  pendingItemName,
  suggestionItemName,
  type SuggestionListProps,
  useSuggestionListModel,
} from "./suggestion-list-model.ts"

/**
 * Shared by the pending and the suggestion card. The rise plays when a card's element is mounted,
 * so a stable id in CardStack keeps it from playing again on each render.
 */
const CARD =
  "flex animate-fade-rise flex-col gap-3 rounded border border-border bg-card p-4 wrap-break-word [--rise:16px] [animation-duration:300ms]"
const QUOTE = "border-l-2 border-border-strong pl-3 type-helper text-muted-foreground"
const CAPTION = "shrink-0 type-micro text-muted-foreground tabular-nums"

/** This list can change a rating but not take it back. */
const LegacyFeedbackButtons = ({ onChange, value }: ThumbsProps) => (
  <FeedbackThumbs
    withTooltips
    value={value}
    onChange={(thumb) => thumb && onChange(thumb)}
    className="-my-1 -mr-1 ml-auto"
  />
)

interface PendingCardProps {
  readonly detection: DetectionEvent
  /**
   * Undefined when the list takes no feedback; the thumbs are then left out.
   */
  readonly thumbs: ThumbsProps | undefined
}

/**
 * Stands in for a suggestion that is still being made, so it has the quote and a spinner but
 * nothing to dismiss.
 */
const PendingCard = ({ detection, thumbs }: PendingCardProps) => (
  <div className={CARD}>
    <div className="flex items-center gap-2">
      <Badge variant="secondary">{detectionCategoryLabel(detection.category)}</Badge>
      <span className="truncate type-button">{detection.speaker}</span>
      {thumbs && <LegacyFeedbackButtons {...thumbs} />}
    </div>
    <p className={QUOTE}>
      <bdi>“{detection.quote}”</bdi>
    </p>
    <p className="flex items-center gap-2 type-helper text-muted-foreground">
      <Spinner size="sm" />
      Generating suggestion…
    </p>
  </div>
)

interface SuggestionCardProps {
  readonly suggestion: SuggestionEvent
  /**
   * Undefined when the detection isn't among those loaded; the card then has no quote.
   */
  readonly detection: DetectionEvent | undefined
  readonly thumbs: ThumbsProps | undefined
  /** Null for one that is dismissed already. */
  readonly onDismiss: ((suggestionId: string) => void) | null
}

/**
 * A null `onDismiss` changes three things together: the card is dimmed, its badge reads "Resolved"
 * instead of the type, and the dismiss button is gone. The thumbs stay, so a dismissed suggestion
 * can still be rated.
 */
const LegacySuggestionCard = ({ detection, onDismiss, suggestion, thumbs }: SuggestionCardProps) => (
  <div className={cn(CARD, !onDismiss && "opacity-85")}>
    <div className="flex items-center gap-2">
      <Badge variant="secondary">{onDismiss ? suggestionTypeLabel(suggestion.type) : "Resolved"}</Badge>
      <span className={CAPTION}>{localClockTime(suggestion.timestamp)}</span>
      {onDismiss && (
        <Button
          variant="ghost"
          size="sm"
          aria-label="Dismiss suggestion"
          className="-my-1 -mr-2 ml-auto px-2 text-muted-foreground"
          onClick={() => onDismiss(suggestion.id)}
        >
          Dismiss
        </Button>
      )}
    </div>
    {detection && (
      <div className={QUOTE}>
        <p className="flex items-baseline gap-2">
          <span className="truncate type-button text-foreground">{detection.speaker}</span>
          <span className={CAPTION}>{localClockTime(detection.detectedAt)}</span>
        </p>
        <p className="mt-1">
          <bdi>“{detection.quote}”</bdi>
        </p>
      </div>
    )}
    <div>
      <p className={CAPTION}>Suggested follow up</p>
      <p className="mt-1 type-body">{suggestion.content}</p>
    </div>
    {thumbs && <LegacyFeedbackButtons {...thumbs} />}
  </div>
)

export const LegacySuggestionList = (props: SuggestionListProps) => {
  const { dismissedSuggestions = [], isActive, isLoading, onDismiss, suggestions } = props
  // The model looks at `suggestions` but not at `dismissedSuggestions`, so dismissed ones are not
  // passed on for impressions.
  const { detectionOf, pending, thumbsOf } = useSuggestionListModel(props)
  // Declared before the early returns, as hooks must be, so the choice also outlasts a spell of
  // loading or of an empty list.
  const [showsDismissed, setShowsDismissed] = useState(false)
  if (isLoading) return <SuggestionsLoading />
  // Dismissed suggestions count too: with none pending, none open and two dismissed, the sum is 2
  // and the button that reveals them stays within reach.
  if (pending.length + suggestions.length + dismissedSuggestions.length === 0) {
    return <NoSuggestions isCallLive={isActive} />
  }

  const pendingCards = pending.map((detection) => ({
    id: detection.id,
    name: pendingItemName(detection),
    card: <PendingCard detection={detection} thumbs={thumbsOf("detection", detection.id)} />,
  }))
  // Serves both stacks. The open suggestions get the real handler and the dismissed ones get null.
  const cardsOf = (list: ReadonlyArray<SuggestionEvent>, dismiss: SuggestionCardProps["onDismiss"]) =>
    list.map((suggestion) => ({
      id: suggestion.id,
      name: suggestionItemName(suggestion),
      card: (
        <LegacySuggestionCard
          suggestion={suggestion}
          detection={detectionOf(suggestion)}
          thumbs={thumbsOf("suggestion", suggestion.id)}
          onDismiss={dismiss}
        />
      ),
    }))

  // The first stack stays mounted even with no cards, as long as something is dismissed. If the
  // only suggestion moves to the dismissed ones in one render, the sum above stays 1, so its card
  // can still fade and the focus can pass to the empty list.
  return (
    <div>
      <CardStack label="Whisper suggestions" cards={[...pendingCards, ...cardsOf(suggestions, onDismiss)]} />
      {dismissedSuggestions.length > 0 && (
        <>
          <Button
            variant="ghost"
            size="sm"
            aria-expanded={showsDismissed}
            className="mb-3 px-2 text-muted-foreground"
            onClick={() => setShowsDismissed(!showsDismissed)}
          >
            <Icon icon={showsDismissed ? "ph:caret-down" : "ph:caret-right"} width={12} />
            {showsDismissed ? "Hide Dismissed" : "View Dismissed"}
          </Button>
          {showsDismissed && <CardStack label="Dismissed suggestions" cards={cardsOf(dismissedSuggestions, null)} />}
        </>
      )}
    </div>
  )
}
