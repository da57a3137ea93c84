/*
 * Defines the exchange of a captured attribution bundle for a claim ticket: the request, the
 * ticket with its expiry, and the errors if none is issued.
 */
import { Schema } from "effect"
import { NullableText, UuidText } from "#contract/common/field-kinds.ts"
import { apiError } from "../common/api-error.ts"

/**
 * The brand exists only in the types: it keeps other UUIDs from being passed as a ticket's id, and
 * leaves the text unchanged.
 */
export const ClaimTicketId = UuidText.pipe(Schema.brand("ClaimTicketId"))
export type ClaimTicketId = typeof ClaimTicketId.Type

export const ClaimTicketRequest = Schema.Struct({
  /** Can have any keys: the backend stores those that it knows. */
  bundle: Schema.Record(Schema.String, Schema.String),
  capturedAt: Schema.optionalKey(NullableText),
})
export type ClaimTicketRequest = typeof ClaimTicketRequest.Type

export const ClaimTicket = Schema.Struct({ ticketId: ClaimTicketId, expiresAt: Schema.String })
export type ClaimTicket = typeof ClaimTicket.Type

export class ClaimTicketRateLimited extends apiError<ClaimTicketRateLimited>()("ClaimTicketRateLimited", 429) {}

export class AttributionMintFailed extends apiError<AttributionMintFailed>()("AttributionMintFailed", 500) {}
