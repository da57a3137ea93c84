import { Option, Schema, SchemaGetter } from "effect"
import {
  ActionCardAction,
  ApprovalRequestAction,
  ConnectOfferAction,
  ConnectorSuggestionAction,
  ContextCardAction,
  EntityCardAction,
  LinkAction,
  LiveCallSuggestionAction,
  MeetingCompanionCardAction,
  QuestionSequenceAction,
  RunRetryCardReconnect,
  RunRetryCardRetry,
  SuggestionChipAction,
} from "./action-records.ts"

/** An action or card that an assistant message contains besides its text. */
export const ConversationalAction = Schema.Union([
  SuggestionChipAction,
  QuestionSequenceAction,
  ActionCardAction,
  ContextCardAction,
  LinkAction,
  MeetingCompanionCardAction,
  LiveCallSuggestionAction,
  ApprovalRequestAction,
  ConnectOfferAction,
  ConnectorSuggestionAction,
  EntityCardAction,
  RunRetryCardReconnect,
  RunRetryCardRetry,
])
export type ConversationalAction = typeof ConversationalAction.Type

const decodeAction = Schema.decodeUnknownOption(ConversationalAction)

/** Keeps the valid actions, in their order, so that one invalid card hides neither its message nor another card. */
export const decodeConversationalActions = (values: ReadonlyArray<unknown>): ReadonlyArray<ConversationalAction> => {
  const actions = values.flatMap((value) => Option.toArray(decodeAction(value)))
  const droppedCount = values.length - actions.length
  if (droppedCount > 0)
    console.warn("shared/action-schemas: dropping undecodable conversational action(s)", { droppedCount })
  return actions
}

/** A list from the backend, which may contain kinds of action that this client doesn't know yet. */
export const TolerantActionList = Schema.Array(Schema.Json).pipe(
  Schema.decodeTo(Schema.Array(Schema.toType(ConversationalAction)), {
    decode: SchemaGetter.transform(decodeConversationalActions),
    encode: SchemaGetter.passthroughSubtype(),
  }),
)
