import { AutomationsGroup } from "#web/api/automations/automations-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { useAutomationsEnabled } from "../automations-switch.ts"
import { readStatus, UNDER_AUTOMATIONS_KEYS } from "./automation-queries.ts"

const eventTypesQuery = ApiClient.query(AutomationsGroup, "listEventTypes", UNDER_AUTOMATIONS_KEYS)

const NO_EVENT_TYPES: ReadonlyArray<never> = []

export const useEventTypes = () => {
  const read = useQuery(useAutomationsEnabled() ? eventTypesQuery : null)
  return { eventTypes: read.data ?? NO_EVENT_TYPES, ...readStatus(read) }
}
export type EventTypesRead = ReturnType<typeof useEventTypes>
