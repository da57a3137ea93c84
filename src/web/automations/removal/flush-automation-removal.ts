import type { AtomRegistry } from "effect/reactivity"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import type { AutomationId } from "#web/api/automations/automation-ids.ts"
import { keepaliveRequest } from "#web/api/client/keepalive-request.ts"
import { runWrite } from "#web/api/hooks/write.ts"
import { makeAutomationMutations } from "../client/automation-mutations.ts"
import {
  applyRemovalResult,
  automationRemovalsAtom,
  isRemovalUndoable,
  markRemovalSending,
} from "./automation-removals.ts"

type Registry = AtomRegistry.AtomRegistry

const sendDelete = async (registry: Registry, id: AutomationId, keepaliveToken: string | undefined) => {
  if (keepaliveToken) return keepaliveRequest("DELETE", `${API_V1_PREFIX}/automations/${id}`, keepaliveToken)
  const result = await makeAutomationMutations(registry).remove(id)
  // Deleted in another window meanwhile: it is gone, as the user asked.
  if (!result.ok && result.error !== "AutomationsNotFound") throw new Error(`Delete failed: ${result.error}`)
}

/** Sends the DELETE and applies its result. True when it failed. */
export const settleAutomationRemoval = async (registry: Registry, id: AutomationId, keepaliveToken?: string) => {
  const result = await runWrite(registry, () => sendDelete(registry, id, keepaliveToken))
  if (!result.ok && result.isAbandoned) return false
  registry.update(automationRemovalsAtom, (removals) => applyRemovalResult(removals, id, result.ok))
  return !result.ok
}

/**
 * Ends the time for undo of one deletion, if it still has any. True when the DELETE failed. With a token the request
 * has left when this returns, and outlives the page.
 */
export const flushAutomationRemoval = async (registry: Registry, id: AutomationId, keepaliveToken?: string) => {
  if (!isRemovalUndoable(registry.get(automationRemovalsAtom).get(id))) return false
  registry.update(automationRemovalsAtom, (removals) => markRemovalSending(removals, id))
  return settleAutomationRemoval(registry, id, keepaliveToken)
}
