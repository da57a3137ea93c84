import { RegistryContext, useAtomValue } from "@effect/atom-react"
import { useNavigate } from "@tanstack/react-router"
import { use, useCallback, useEffect } from "react"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import type { AutomationSummary } from "#web/api/automations/automation.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { useAutomationMutations } from "../client/automation-mutations.ts"
import {
  automationRemovalsAtom,
  dropAutomationRemoval,
  isNotRemoved,
  markRemovalWaiting,
  putAutomationRemoval,
} from "./automation-removals.ts"

/**
 * Hides the automation and switches it off, so that it can't run while the deletion can be undone. From there
 * `useDeferredAutomationDeletes` takes over.
 */
export const useDeleteAutomation = () => {
  const registry = use(RegistryContext)
  const { disable } = useAutomationMutations()
  const { showToast } = useGlobalToast()
  return useCallback(
    async ({ automation: { enabled, id, name } }: AutomationSummary): Promise<void> => {
      if (registry.get(automationRemovalsAtom).has(id)) return
      const removal = { id, name, wasEnabled: enabled, phase: "turningOff" } as const
      registry.update(automationRemovalsAtom, (removals) => putAutomationRemoval(removals, removal))

      const result = await disable(id)
      if (registry.get(automationRemovalsAtom).get(id) !== removal) return
      if (result.ok) return registry.update(automationRemovalsAtom, (held) => markRemovalWaiting(held, id))
      if (result.error === "AutomationsNotFound") {
        // Deleted in another window meanwhile: it is gone, as the user asked.
        return registry.update(automationRemovalsAtom, (held) =>
          putAutomationRemoval(held, { ...removal, phase: "removed" }),
        )
      }
      registry.update(automationRemovalsAtom, (held) => dropAutomationRemoval(held, id))
      showToast({ variant: "error", title: `Couldn't delete ${name}` })
    },
    [registry, disable, showToast],
  )
}

/** Whether the automation is being deleted; its page is then replaced by the list. */
export const useLeaveDeletedAutomation = (automationId: string): boolean => {
  const isLeaving = isNotRemoved(useAtomValue(automationRemovalsAtom).get(automationId))
  const navigate = useNavigate()
  useEffect(() => {
    if (isLeaving) logRejection(navigate({ to: "/automations", replace: true }), "Leaving a deleted automation's page")
  }, [isLeaving, navigate])
  return isLeaving
}
