import { fireEvent, screen, within } from "@testing-library/react"
import { MEETING_STARTS } from "#local/backend/automations/event-types.ts"
import { MARA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { AutomationId } from "#web/api/automations/automation-ids.ts"
import type { Automation, AutomationSummary } from "#web/api/automations/automation.ts"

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

const CREATED_AT = new Date("2026-03-02T09:00:00Z")

/** For the rules that need no backend. */
export const anAutomation = (fields: Partial<Automation> = {}): Automation => ({
  id: AutomationId.make("00000000-0000-4000-8000-000000000001"),
  organizationId: MARA.organizationId,
  userId: MARA.id,
  name: "Brief me",
  instructions: "Prepare me for this meeting.",
  trigger: { kind: "event", eventType: MEETING_STARTS, offsetMinutes: -60, lateToleranceMinutes: 10, filter: {} },
  postTarget: "new",
  connectors: [],
  enabled: true,
  createdAt: CREATED_AT,
  updatedAt: CREATED_AT,
  ...fields,
})

export const aSummary = (fields: Partial<AutomationSummary> = {}): AutomationSummary => ({
  automation: anAutomation(),
  description: { triggerInWords: "", targetInWords: "" },
  badge: "on",
  unread: false,
  running: false,
  upcoming: { known: true, runs: [] },
  ...fields,
})

/** A menu's trigger opens it on the press, not on the click. */
export const chooseFromMenu = async (trigger: string | RegExp, item: string): Promise<void> => {
  fireEvent.pointerDown(await screen.findByRole("button", { name: trigger }), { button: 0 })
  fireEvent.click(await within(await screen.findByRole("menu")).findByText(item))
}
