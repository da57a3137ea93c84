import type { AutomationCreate } from "#web/api/automations/automation-requests.ts"
import { AutomationsGroup } from "#web/api/automations/automations-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { makeCreateOnce } from "#web/api/hooks/create-once.ts"
import { automationSummariesAtom, UNDER_AUTOMATIONS_KEYS } from "./automation-queries.ts"

const send = ApiClient.mutation(AutomationsGroup, "createAutomation")

/** Two automations from one click would both run. */
export const createAutomationOnce = makeCreateOnce({
  key: "automation",
  send: (payload: AutomationCreate) => send({ payload, ...UNDER_AUTOMATIONS_KEYS }),
  query: automationSummariesAtom,
  itemsOf: ({ summaries }) => summaries.map(({ automation }) => automation),
  isMadeFrom: ({ instructions }, payload) => instructions === payload.instructions.trim(),
})
