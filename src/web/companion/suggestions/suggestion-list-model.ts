/*
 * Works out, from the props that both lists share, what they draw, and names their items for
 * assistive technology. A detection is pending until a suggestion refers to it, and feedback is
 * looked up by entity type and id together. Scores become thumbs on the way to the view and thumbs
 * become scores on the way back. Calling the hook also hands the suggestions on for impression
 * reporting.
 */
import type { DetectionEvent, SuggestionEvent } from "#web/api/assistance/whisper-events.ts"
import type { FeedbackEntityType } from "#web/api/assistance/whisper.ts"
import type { ThumbsProps } from "../guidance/feedback-thumbs.tsx"
import { feedbackEntityKey, type FeedbackMap } from "./feedback-rows.ts"
import { SCORE_TO_THUMB, suggestionTypeLabel, THUMB_TO_SCORE } from "./suggestion-labels.ts"
import { useSuggestionImpressions } from "./use-suggestion-impressions.ts"
import type { FeedbackChange } from "./use-whisper-feedback.ts"

/**
 * Counts UTF-16 units of the quote or content alone; the prefix comes on top.
 */
const ITEM_NAME_LENGTH = 60

export interface GuidanceCardListProps {
  readonly suggestions: ReadonlyArray<SuggestionEvent>
  readonly detections?: ReadonlyArray<DetectionEvent> | undefined
  /** Those that may show as pending; all detections when absent. */
  readonly pendingDetections?: ReadonlyArray<DetectionEvent> | undefined
  /**
   * Needed for a detection whose suggestion was dismissed: once that suggestion has left
   * `suggestions`, nothing else here keeps the detection from turning pending again.
   */
  readonly dismissedDetectionIds?: ReadonlySet<string> | undefined
  readonly feedbackByEntity?: FeedbackMap | undefined
  readonly isLoading: boolean
  /** The call is live. */
  readonly isActive: boolean
  readonly botSessionId: string
  /** The list's tab is visible. */
  readonly whisperTabActive: boolean
  readonly onFeedback?: ((change: FeedbackChange) => void) | undefined
}

export interface SuggestionListProps extends GuidanceCardListProps {
  readonly dismissedSuggestions?: ReadonlyArray<SuggestionEvent> | undefined
  readonly onDismiss: (suggestionId: string) => void
}

export const pendingItemName = ({ quote }: DetectionEvent): string => `Pending: ${quote.slice(0, ITEM_NAME_LENGTH)}`

export const suggestionItemName = ({ content, type }: SuggestionEvent): string =>
  `${suggestionTypeLabel(type)}: ${content.slice(0, ITEM_NAME_LENGTH)}`

/** What both lists draw from. It also reports their impressions. */
export const useSuggestionListModel = (props: GuidanceCardListProps) => {
  const { botSessionId, detections = [], dismissedDetectionIds, feedbackByEntity, onFeedback, suggestions } = props
  // Visibility is passed apart from `enabled`, so a suggestion in a hidden tab can count as
  // presented before it is surfaced.
  useSuggestionImpressions({
    suggestions: suggestions.map(({ id }) => ({ suggestionId: id, botSessionId })),
    enabled: !props.isLoading && props.isActive,
    surfaceVisible: props.whisperTabActive,
  })

  // With detections d1 and d2 and one suggestion whose `detectionId` is d1, only d2 can still be
  // pending.
  const answeredIds = new Set(suggestions.map(({ detectionId }) => detectionId))
  return {
    /** None after the call, when no more suggestions are made. */
    pending: (props.pendingDetections ?? detections).filter(
      ({ id }) => props.isActive && !answeredIds.has(id) && !dismissedDetectionIds?.has(id),
    ),
    // Searches all detections, not just `pendingDetections`, because an answered one may have left
    // the narrower list.
    detectionOf: ({ detectionId }: SuggestionEvent) => detections.find(({ id }) => id === detectionId),
    /** Absent for a list that takes no feedback. */
    thumbsOf: (entityType: FeedbackEntityType, entityId: string): ThumbsProps | undefined => {
      // The type is part of the key, so a detection and a suggestion with equal ids keep separate
      // scores.
      const score = feedbackByEntity?.get(feedbackEntityKey(entityType, entityId))
      return (
        onFeedback && {
          value: score && SCORE_TO_THUMB[score],
          // A thumb that is taken back arrives as undefined, and the change then has no `score`
          // key at all. "up" gives `score: "thumbs_up"`.
          onChange: (thumb) => onFeedback({ entityId, entityType, ...(thumb && { score: THUMB_TO_SCORE[thumb] }) }),
        }
      )
    },
  }
}
