/*
 * Describes the outcome of a connector suggestion, as it is reported and as it is returned.
 */
import { Schema } from "effect"
import { ConnectorProvider } from "./connector-provider.ts"

/** "no_answer" until the user acts on the card. */
export const ConnectorSuggestionOutcome = Schema.Literals(["no_answer", "connected", "closed"])
export type ConnectorSuggestionOutcome = typeof ConnectorSuggestionOutcome.Type

/**
 * `outcome` decides the shape: "connected" needs a provider, "closed" doesn't, and "no_answer"
 * can't be reported. The provider may be any string here, whereas the result lists only known
 * connectors.
 */
export const ConnectorSuggestionOutcomeInput = Schema.Union([
  Schema.Struct({ outcome: Schema.Literal("connected"), provider: Schema.String }),
  Schema.Struct({ outcome: Schema.Literal("closed") }),
])
export type ConnectorSuggestionOutcomeInput = typeof ConnectorSuggestionOutcomeInput.Type

/** The suggestion's state after a report. */
export const ConnectorSuggestionOutcomeResult = Schema.Struct({
  outcome: ConnectorSuggestionOutcome,
  connectedConnectors: Schema.Array(ConnectorProvider),
})
export type ConnectorSuggestionOutcomeResult = typeof ConnectorSuggestionOutcomeResult.Type
