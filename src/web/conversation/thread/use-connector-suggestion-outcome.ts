import { RegistryContext } from "@effect/atom-react"
import { use, useCallback } from "react"
import { ApiClient } from "#web/api/client/api-client.ts"
import type { ConnectorSuggestionOutcomeInput } from "#web/api/connectors/connector-suggestion.ts"
import { ConnectorSuggestionsGroup } from "#web/api/connectors/connector-suggestions-group.ts"
import { runWrite } from "#web/api/hooks/write.ts"
import { errorTagOf } from "#web/base/error-tag.ts"

const recordOutcome = ApiClient.mutation(ConnectorSuggestionsGroup, "recordOutcome")

/** Reports what became of a connector suggestion. The page's reports leave in order, and a failure is only logged. */
export const useConnectorSuggestionOutcome = () => {
  const registry = use(RegistryContext)
  return useCallback(
    async (suggestionId: string, outcome: ConnectorSuggestionOutcomeInput): Promise<void> => {
      const send = () => recordOutcome({ path: { id: suggestionId }, payload: outcome })
      const result = await runWrite(registry, send, { key: "connector-suggestion-outcome" })
      if (result.ok || result.isAbandoned || errorTagOf(result.error) === "ConnectorSuggestionNotFound") return
      console.warn("Failed to record connector suggestion outcome", { suggestionId, outcome })
    },
    [registry],
  )
}
