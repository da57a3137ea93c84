/*
 * Turns the wire values of suggestions, detections and feedback into what the lists show, and
 * thumbs back into scores.
 */
import type { FeedbackScore, SuggestionType } from "#web/api/assistance/whisper.ts"
import type { Thumb } from "../guidance/feedback-thumbs.tsx"

export const SUGGESTION_TYPE_LABELS: Readonly<Record<SuggestionType, string>> = {
  question_answer: "Question",
  objection_handle: "Objection",
  discovery_question: "Insight",
  talking_point: "Response",
}

/**
 * Takes any string, so an unknown type reads "Response" instead of undefined. `Object.hasOwn` also
 * keeps inherited keys such as "toString" from matching.
 */
export const suggestionTypeLabel = (type: string): string =>
  Object.hasOwn(SUGGESTION_TYPE_LABELS, type) ? SUGGESTION_TYPE_LABELS[type as SuggestionType] : "Response"

export const detectionCategoryLabel = (category: string): string =>
  category === "objection" ? "Objection" : "Question"

/**
 * These two are inverses and have to change together.
 */
export const SCORE_TO_THUMB: Readonly<Record<FeedbackScore, Thumb>> = { thumbs_up: "up", thumbs_down: "down" }
export const THUMB_TO_SCORE: Readonly<Record<Thumb, FeedbackScore>> = { up: "thumbs_up", down: "thumbs_down" }
