import type { AutomationSummary } from "#web/api/automations/automation.ts"
import { AutomationsGroup } from "#web/api/automations/automations-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { UNDER_AUTOMATIONS_KEYS } from "./automation-queries.ts"

const pinAutomation = ApiClient.mutation(AutomationsGroup, "pinAutomation")
const unpinAutomation = ApiClient.mutation(AutomationsGroup, "unpinAutomation")

export const useAutomationPin = ({ automation: { id, pinnedAt } }: AutomationSummary) => {
  const { run } = useWrite(
    (pinned: boolean) => (pinned ? pinAutomation : unpinAutomation)({ path: { id }, ...UNDER_AUTOMATIONS_KEYS }),
    { key: `automation-pin:${id}` },
  )
  const setPinned = async (pinned: boolean) => {
    const result = await run(pinned)
    if (!result.ok) console.error(pinned ? "Failed to pin automation" : "Failed to unpin automation", result.error)
  }
  return { pinned: pinnedAt !== undefined, pin: () => void setPinned(true), unpin: () => void setPinned(false) }
}
