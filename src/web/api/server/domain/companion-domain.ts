/*
 * Records the cards that the companion shows for a meeting and the transcript turns behind them. A
 * card belongs to a thread and a message, and may point to its source turn, to a snapshot of the
 * surrounding turns and to the card it was opened from. A turn ask links one turn to one card. The
 * errors at the end report missing meetings, unavailable card actions or origins, and conflicting
 * asks.
 */
import { Schema } from "effect"
import { NullableText } from "#contract/common/field-kinds.ts"
import { MessageId, OrganizationId, ThreadId, UserId } from "#contract/common/identifiers.ts"
import { CompanionCardKind } from "../../actions/action-records.ts"
import { MeetingSessionId } from "../../calls/meeting-session.ts"
import { internalError } from "../../common/api-error.ts"
import { CardLane } from "../../assistance/on-call-action.ts"

export const PromptCardId = Schema.String.pipe(Schema.brand("PromptCardId"))
export type PromptCardId = typeof PromptCardId.Type

export const TurnAskId = Schema.String.pipe(Schema.brand("TurnAskId"))
export type TurnAskId = typeof TurnAskId.Type

/**
 * The key can't be empty, unlike the card and ask ids above, which accept any string.
 */
export const MeetingCompanionTurnKey = Schema.NonEmptyString.pipe(Schema.brand("MeetingCompanionTurnKey"))
export type MeetingCompanionTurnKey = typeof MeetingCompanionTurnKey.Type

export const MeetingCompanionAttemptId = Schema.NonEmptyString.pipe(Schema.brand("MeetingCompanionAttemptId"))
export type MeetingCompanionAttemptId = typeof MeetingCompanionAttemptId.Type

export const CallPhase = Schema.Literals(["live", "ended"])
export type CallPhase = typeof CallPhase.Type

/**
 * Pairs the key with its meeting session, so a turn is identified by both. Comparing turn keys
 * alone could mix up turns of different meetings.
 */
export const TranscriptTurnRef = Schema.Struct({ meetingSessionId: MeetingSessionId, turnKey: MeetingCompanionTurnKey })
export type TranscriptTurnRef = typeof TranscriptTurnRef.Type

/**
 * Holds the speaker and text themselves, so it can be read without the transcript. With
 * `inProgress` set, the text may be unfinished.
 */
export const PinnedTurn = Schema.Struct({
  turnKey: MeetingCompanionTurnKey,
  speaker: NullableText,
  text: Schema.String,
  inProgress: Schema.optionalKey(Schema.Boolean),
})
export type PinnedTurn = typeof PinnedTurn.Type

/**
 * Keeps the turns as they were at `capturedAt`; later changes to the transcript don't reach it.
 * `phase` belongs to that moment too.
 */
export const ContextSnapshot = Schema.Struct({
  capturedAt: Schema.Date,
  phase: CallPhase,
  windowTurns: Schema.Array(PinnedTurn),
})
export type ContextSnapshot = typeof ContextSnapshot.Type

/**
 * Spread into cards and asks so that both carry the same owner, thread and creation date.
 */
const inThread = { organizationId: OrganizationId, userId: UserId, threadId: ThreadId, createdAt: Schema.Date }

export const PromptCard = Schema.Struct({
  id: PromptCardId,
  ...inThread,
  messageId: MessageId,
  attemptId: Schema.NullOr(MeetingCompanionAttemptId),
  kind: CompanionCardKind,
  lane: CardLane,
  phase: CallPhase,
  sourceLine: NullableText,
  content: Schema.String,
  sourceTurn: Schema.NullOr(TranscriptTurnRef),
  snapshot: Schema.NullOr(ContextSnapshot),
  /** The card that a drill-down came from. */
  sourceCardId: Schema.NullOr(PromptCardId),
})
/**
 * The nullable links are independent of one another: a card can have a `sourceTurn` without a
 * `snapshot`, or neither. `phase` is on the card as well as in the snapshot, so it is known even
 * when `snapshot` is null.
 */
export type PromptCard = typeof PromptCard.Type

/**
 * `cardId` is required, so the card's id must be known before the ask is recorded.
 */
export const TurnAsk = Schema.Struct({ id: TurnAskId, ...inThread, turn: TranscriptTurnRef, cardId: PromptCardId })
export type TurnAsk = typeof TurnAsk.Type

export class MeetingNotFound extends internalError<MeetingNotFound>()("MeetingNotFound") {}

export class PlatformCardActionUnavailable extends internalError<PlatformCardActionUnavailable>()(
  "PlatformCardActionUnavailable",
) {}

export class PlatformCardOriginUnavailable extends internalError<PlatformCardOriginUnavailable>()(
  "PlatformCardOriginUnavailable",
) {}

export class TurnAskConflict extends internalError<TurnAskConflict>()("TurnAskConflict") {}
