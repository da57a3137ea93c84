/*
 * Describes how a suggestion to connect a tool is offered, refused and recorded. ConnectorOffer
 * and ConnectorOfferRefusal both name a family and are told apart by their _tag.
 * NewConnectorSuggestion holds what is known when a suggestion is made, and ConnectorSuggestion
 * spreads those fields and adds the id, the outcome and the times.
 */
import { Schema } from "effect"
import { OrganizationId, ThreadId, UserId } from "#contract/common/identifiers.ts"
import { ConnectorProvider } from "../../connectors/connector-provider.ts"
import { ConnectorSuggestionOutcome } from "../../connectors/connector-suggestion.ts"

export const ConnectorSuggestionId = Schema.String.pipe(Schema.brand("ConnectorSuggestionId"))
export type ConnectorSuggestionId = typeof ConnectorSuggestionId.Type

export const ConnectorFamily = Schema.Literals(["crm", "email", "team_chat", "files", "knowledge_base"])
export type ConnectorFamily = typeof ConnectorFamily.Type

export const ConnectorSuggestionKind = Schema.Literal("recommend")
export type ConnectorSuggestionKind = typeof ConnectorSuggestionKind.Type

/**
 * The family key must be present but may be null, unlike in an offer, where a family is required.
 * The list of connectors shown may be empty.
 */
export const NewConnectorSuggestion = Schema.Struct({
  organizationId: OrganizationId,
  userId: UserId,
  threadId: ThreadId,
  family: Schema.NullOr(ConnectorFamily),
  kind: ConnectorSuggestionKind,
  connectorsShown: Schema.Array(ConnectorProvider),
})
export type NewConnectorSuggestion = typeof NewConnectorSuggestion.Type

export const ConnectorSuggestion = Schema.Struct({
  id: ConnectorSuggestionId,
  ...NewConnectorSuggestion.fields,
  outcome: ConnectorSuggestionOutcome,
  connectedConnectors: Schema.Array(ConnectorProvider),
  createdAt: Schema.Date,
  outcomeAt: Schema.NullOr(Schema.Date),
})
export type ConnectorSuggestion = typeof ConnectorSuggestion.Type

/**
 * The list can't be empty: an offer with no connectors fails to decode, and the refusal reasons
 * include nothing_offerable for that case.
 */
export const ConnectorOffer = Schema.TaggedStruct("ConnectorOffer", {
  family: ConnectorFamily,
  connectors: Schema.NonEmptyArray(ConnectorProvider),
})
export type ConnectorOffer = typeof ConnectorOffer.Type

export const ConnectorOfferRefusalReason = Schema.Literals([
  "family_connected",
  "already_suggested_in_thread",
  "nothing_offerable",
  "unavailable",
])
export type ConnectorOfferRefusalReason = typeof ConnectorOfferRefusalReason.Type

export const ConnectorOfferRefusal = Schema.TaggedStruct("ConnectorOfferRefusal", {
  family: ConnectorFamily,
  reason: ConnectorOfferRefusalReason,
})
export type ConnectorOfferRefusal = typeof ConnectorOfferRefusal.Type
