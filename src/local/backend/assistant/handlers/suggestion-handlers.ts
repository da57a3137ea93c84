/*
 * Records what came of a card that suggests connectors. The card is looked up by suggestion id in
 * the caller's own threads, and the connectors connected through it gather in a set in the store,
 * from which the reported outcome is derived.
 */
import { Effect } from "effect"
import { isConnectorProvider } from "#web/api/connectors/connector-provider.ts"
import { ConnectorNotShown, ConnectorSuggestionNotFound } from "#web/api/connectors/connector-suggestion-errors.ts"
import type { ConnectorSuggestionOutcome } from "#web/api/connectors/connector-suggestion.ts"
import { ConnectorSuggestionsGroup } from "#web/api/connectors/connector-suggestions-group.ts"
import { callersOwn } from "../../ownership.ts"
import { serve } from "../../serving.ts"

export const suggestionHandlers = serve(ConnectorSuggestionsGroup, ({ world }) => ({
  recordOutcome: Effect.fnUntraced(function* ({ params, payload }) {
    const card = (yield* callersOwn(world.threads.all))
      .flatMap(({ messages }) => messages.flatMap(({ actions }) => actions ?? []))
      .filter((action) => action.type === "connector_suggestion")
      .find(({ suggestionId }) => suggestionId === params.id)
    if (!card) return yield* new ConnectorSuggestionNotFound({ message: "There is no such suggestion." })

    // The stored set is extended rather than replaced, so connecting two connectors in separate
    // requests reports both, and reporting one twice counts once.
    const connected = world.assistant.suggestionOutcomes.get(params.id) ?? new Set()
    if (payload.outcome === "connected") {
      const { provider } = payload
      // The type guard also narrows `provider`, so that it can be added to the set.
      const wasShown = isConnectorProvider(provider) && card.rows.some((row) => row.provider === provider)
      if (!wasShown) return yield* new ConnectorNotShown({ message: "That connector wasn't on the card." })
      connected.add(provider)
    }
    world.assistant.suggestionOutcomes.set(params.id, connected)

    // A suggestion that has led to a connection counts as successful, even if its card is closed afterwards.
    const outcome: ConnectorSuggestionOutcome = connected.size > 0 ? "connected" : "closed"
    return { outcome, connectedConnectors: [...connected] }
  }),
}))
