import { RegistryContext } from "@effect/atom-react"
import { use, useCallback, useEffect } from "react"
import type { AutomationId, RunId } from "#web/api/automations/automation-ids.ts"
import { AutomationsGroup } from "#web/api/automations/automations-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { runWrite } from "#web/api/hooks/write.ts"
import { UNDER_AUTOMATIONS_KEYS } from "./automation-queries.ts"

const markAutomationOpened = ApiClient.mutation(AutomationsGroup, "markAutomationOpened")
const markRunOpened = ApiClient.mutation(AutomationsGroup, "markRunOpened")

/** Marks the run as opened or, without a run id, the automation. When the request fails, it only stays unread. */
export const useMarkAutomationOpened = (id: AutomationId, runId?: RunId) => {
  const registry = use(RegistryContext)
  const markAgain = useCallback((): void => {
    void runWrite(registry, () =>
      runId
        ? markRunOpened({ path: { runId }, ...UNDER_AUTOMATIONS_KEYS })
        : markAutomationOpened({ path: { id }, ...UNDER_AUTOMATIONS_KEYS }),
    )
  }, [registry, id, runId])

  useEffect(() => {
    const timer = setTimeout(markAgain, 0)
    return () => clearTimeout(timer)
  }, [markAgain])
  return { markAgain }
}
