import type { AutomationId } from "#web/api/automations/automation-ids.ts"
import { AutomationsGroup } from "#web/api/automations/automations-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { readStatus } from "./automation-queries.ts"

const NO_CHOICES: ReadonlyArray<never> = []

/** Not cached after its last reader, or the next opening of the dialog would offer meetings that are over. */
export const useSubjectChoices = (id: AutomationId) => {
  const read = useQuery(ApiClient.query(AutomationsGroup, "listSubjectChoices", { path: { id } }))
  return { choices: read.data ?? NO_CHOICES, ...readStatus(read) }
}
