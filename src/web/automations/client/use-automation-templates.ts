import { AutomationsGroup } from "#web/api/automations/automations-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { useAutomationsEnabled } from "../automations-switch.ts"
import { readStatus, UNDER_AUTOMATIONS_KEYS } from "./automation-queries.ts"

const templatesQuery = ApiClient.query(AutomationsGroup, "listTemplates", UNDER_AUTOMATIONS_KEYS)

const NO_TEMPLATES: ReadonlyArray<never> = []

export const useAutomationTemplates = () => {
  const read = useQuery(useAutomationsEnabled() ? templatesQuery : null)
  return { templates: read.data ?? NO_TEMPLATES, ...readStatus(read) }
}
