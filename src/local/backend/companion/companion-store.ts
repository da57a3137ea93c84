import type { UserId } from "#contract/common/identifiers.ts"
import type { SummaryStatus } from "#web/api/assistance/call-summary.ts"
import type { CompanionCard } from "#web/api/assistance/on-call-action.ts"
import type { DetectionEvent, FeedbackClearedEvent, SuggestionEvent } from "#web/api/assistance/whisper-events.ts"
import {
  DEFAULT_LIVE_CALL_SUGGESTION_PREFERENCES,
  type LiveCallSuggestionPreferences,
  type WhisperFeedbackWire,
} from "#web/api/assistance/whisper.ts"
import type { StoreDeps } from "../events.ts"
import type { SpokenLine } from "./reading/spoken-lines.ts"

export type WhisperFrame =
  | { readonly type: "detection"; readonly data: DetectionEvent }
  | { readonly type: "suggestion"; readonly data: SuggestionEvent }
  | { readonly type: "feedback"; readonly data: WhisperFeedbackWire }
  | { readonly type: "feedback_cleared"; readonly data: FeedbackClearedEvent }

/** The answer to an on-call action, as stored in a thread. */
export interface Card extends CompanionCard {
  readonly callId: string
  /** The line of the transcript that the answer is about. */
  readonly line: SpokenLine | null
}

/** What the assistant has produced for a call. The maps are in chronological order. */
export interface Assistance {
  readonly detections: Map<string, DetectionEvent>
  readonly suggestions: Map<string, SuggestionEvent>
  /** The owner's ratings, by entity. Nobody else can rate a call's suggestions. */
  readonly feedback: Map<string, WhisperFeedbackWire>
  /** Null until the call has ended, and for a call without a transcript. */
  summary: SummaryStatus | null
}

const entityOf = ({ entityId, entityType }: Pick<FeedbackClearedEvent, "entityId" | "entityType">) =>
  `${entityType}:${entityId}`

/** Stores suggestions, cards and summaries. Each change is published on the call's streams. */
export const makeCompanionStore = ({ publish }: StoreDeps) => {
  const byCall = new Map<string, Assistance>()
  const preferences = new Map<UserId, LiveCallSuggestionPreferences>()

  const of = (callId: string): Assistance => {
    if (!byCall.has(callId)) {
      byCall.set(callId, { detections: new Map(), suggestions: new Map(), feedback: new Map(), summary: null })
    }
    return byCall.get(callId)!
  }
  const whisper = (callId: string, event: WhisperFrame) => publish({ to: callId, stream: "whisper", event })

  return {
    of: of as (callId: string) => Readonly<Assistance>,
    cards: [] as Array<Card>,
    /** Delays that make the screens' pending states visible. Tests shorten them, and can make summaries fail. */
    switches: { suggestionMs: 1500, actionMs: 700, tokenMs: 25, summaryMs: 2500, failsSummaries: false },

    preferencesOf: (userId: UserId) => preferences.get(userId) ?? DEFAULT_LIVE_CALL_SUGGESTION_PREFERENCES,
    setPreferences: (userId: UserId, chosen: LiveCallSuggestionPreferences): void =>
      void preferences.set(userId, chosen),

    addDetection: (data: DetectionEvent): void => {
      of(data.botSessionId).detections.set(data.id, data)
      whisper(data.botSessionId, { type: "detection", data })
    },
    saveSuggestion: (data: SuggestionEvent): void => {
      of(data.botSessionId).suggestions.set(data.id, data)
      whisper(data.botSessionId, { type: "suggestion", data })
    },
    saveFeedback: (data: WhisperFeedbackWire): void => {
      of(data.botSessionId).feedback.set(entityOf(data), data)
      whisper(data.botSessionId, { type: "feedback", data })
    },
    clearFeedback: (callId: string, data: FeedbackClearedEvent): void => {
      of(callId).feedback.delete(entityOf(data))
      whisper(callId, { type: "feedback_cleared", data })
    },

    /** All stored events, for a client that has just connected. */
    whisperReplay: (callId: string): ReadonlyArray<WhisperFrame> => {
      const { detections, feedback, suggestions } = of(callId)
      return [
        ...[...detections.values()].map((data) => ({ type: "detection", data }) as const),
        ...[...suggestions.values()].map((data) => ({ type: "suggestion", data }) as const),
        ...[...feedback.values()].map((data) => ({ type: "feedback", data }) as const),
      ]
    },

    /** Stores the summary before the event is published, because clients read it only once for each event. */
    setSummary: (callId: string, summary: SummaryStatus): void => {
      of(callId).summary = summary
      publish({ to: callId, stream: "summary", event: { sessionId: callId, status: summary.status } })
    },
  }
}
