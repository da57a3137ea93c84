/*
 * Lists the failures of the actions that a user can start during a call, each with a tag and an
 * HTTP status. Several share a status, so a client has to decide by tag. Two of them carry an
 * extra field beside the message, which names the attempt or the turn in conflict.
 */
import { Schema } from "effect"
import { apiError } from "../common/api-error.ts"

export class OnCallActionsDisabled extends apiError<OnCallActionsDisabled>()("OnCallActionsDisabled", 404) {}

export class CallSessionNotFound extends apiError<CallSessionNotFound>()("CallSessionNotFound", 404) {}

/** `attemptId` identifies the attempt that is already running. */
export class AlreadyPending extends Schema.TaggedError<AlreadyPending>()(
  "AlreadyPending",
  { message: Schema.String, attemptId: Schema.String },
  { httpApiStatus: 409 },
) {}

/**
 * `turnKey` names the turn in conflict. The status is the same as that of `AlreadyPending`, which
 * carries an `attemptId` instead.
 */
export class TurnIdentityCollision extends Schema.TaggedError<TurnIdentityCollision>()(
  "TurnIdentityCollision",
  { message: Schema.String, turnKey: Schema.String },
  { httpApiStatus: 409 },
) {}

/**
 * This error and the four after it answer 422, which sets them apart from the 404 of a missing
 * session.
 */
export class NoTranscriptYet extends apiError<NoTranscriptYet>()("NoTranscriptYet", 422) {}

export class AnchorNotFound extends apiError<AnchorNotFound>()("AnchorNotFound", 422) {}

export class TranscriptTurnNotFound extends apiError<TranscriptTurnNotFound>()("TranscriptTurnNotFound", 422) {}

export class TurnNotCompleted extends apiError<TurnNotCompleted>()("TurnNotCompleted", 422) {}

export class CardNotDrillable extends apiError<CardNotDrillable>()("CardNotDrillable", 422) {}

export class FastLaneQueueFull extends apiError<FastLaneQueueFull>()("FastLaneQueueFull", 429) {}

export class UpstreamActionUnavailable extends apiError<UpstreamActionUnavailable>()(
  "UpstreamActionUnavailable",
  502,
) {}

/**
 * Shares 502 with `UpstreamActionUnavailable`.
 */
export class GenerationFailed extends apiError<GenerationFailed>()("GenerationFailed", 502) {}
