import { MEETING_STARTS } from "#local/backend/automations/event-types.ts"
import { MARA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"

export const AUTOMATIONS_ON = { enable_automations: true }

/** A backend in which Mara has one automation, "Brief me", and that one's path in the API. */
export const backendWithAutomation = async ({ enabled = true } = {}) => {
  const backend = await connectToLocalBackend()
  const { automations } = backend.world
  automations.all.filter(({ ownerId }) => ownerId === MARA.id).forEach(automations.remove)
  const automation = automations.add(MARA, {
    name: "Brief me",
    instructions: "Prepare me for this meeting.",
    trigger: { kind: "event", eventType: MEETING_STARTS, offsetMinutes: -60, filter: {} },
    postTarget: "new",
    connectors: [],
    enabled,
  })
  return {
    backend,
    automation,
    path: `/api/v1/automations/${automation.id}`,
    /** A run that stays as it is until the test moves it on. */
    addRun: () => automations.queueRun(automation, { kind: "manual", targetAt: new Date() }),
  }
}
