/*
 * Declares the HTTP contract for the on-call actions. Catching up, what to say next and asking the
 * agent each take a request and answer with one body, while drilling down answers with an event
 * stream. The errors are put together from two shared lists, so that endpoints which fail in the
 * same ways declare the same failures.
 */
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { Authorization } from "../common/authorization.ts"
import { taggedEventStream, withSseEvents } from "../streams/event-stream.ts"
import { ThreadNotFound } from "../threads/thread-errors.ts"
import {
  AlreadyPending,
  AnchorNotFound,
  CallSessionNotFound,
  CardNotDrillable,
  FastLaneQueueFull,
  GenerationFailed,
  NoTranscriptYet,
  OnCallActionsDisabled,
  TranscriptTurnNotFound,
  TurnIdentityCollision,
  TurnNotCompleted,
  UpstreamActionUnavailable,
} from "./on-call-action-errors.ts"
import {
  AskAgentRequest,
  AskAgentResponse,
  CatchUpResponse,
  DrillDownRequest,
  DrillDownStreamEvent,
  OnCallActionRequest,
  WhatNextResponse,
} from "./on-call-action.ts"

/**
 * `as const` keeps each list a tuple of the exact classes, so that they can be spread into longer
 * lists without losing their types.
 */
const callErrors = [OnCallActionsDisabled, CallSessionNotFound, ThreadNotFound, GenerationFailed] as const
const actionErrors = [
  ...callErrors,
  NoTranscriptYet,
  UpstreamActionUnavailable,
  AlreadyPending,
  FastLaneQueueFull,
] as const

/**
 * Asking the agent adds the failures of finding the anchor and its turn. Drilling down starts from
 * a card, so it takes `callErrors` and adds `CardNotDrillable`. Its declared errors can be
 * answered until the stream opens; after that the status has been sent, and a failure can't change
 * it.
 */
export class OnCallActionsGroup extends HttpApiGroup.make("onCallActions")
  .add(
    HttpApiEndpoint.post("onCallActionCatchUp", "/on-call-actions/catch-up", {
      payload: OnCallActionRequest,
      success: CatchUpResponse,
      error: actionErrors,
    }),
    HttpApiEndpoint.post("onCallActionWhatNext", "/on-call-actions/what-next", {
      payload: OnCallActionRequest,
      success: WhatNextResponse,
      error: actionErrors,
    }),
    HttpApiEndpoint.post("onCallActionAskAgent", "/on-call-actions/ask-agent", {
      payload: AskAgentRequest,
      success: AskAgentResponse,
      error: [...actionErrors, AnchorNotFound, TranscriptTurnNotFound, TurnNotCompleted, TurnIdentityCollision],
    }),
    withSseEvents(
      HttpApiEndpoint.post("onCallActionDrillDown", "/on-call-actions/drill-down", {
        payload: DrillDownRequest,
        success: taggedEventStream(DrillDownStreamEvent),
        error: [...callErrors, CardNotDrillable],
      }),
      DrillDownStreamEvent,
    ),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
