/*
 * Connects a test to a backend whose automation runs need no waiting time, and offers helpers to
 * create an automation and to await the end of a run. The delays are removed before the connection
 * is returned, so they affect every run a test starts.
 */
import { vi } from "vitest"
import type { AutomationCreate } from "#web/api/automations/automation-requests.ts"
import { INSTANT } from "../assistant/turns/switches.ts"
import { connectWeb, run } from "../web-client.fixture.ts"
import { MARA } from "../world.ts"
import { MEETING_STARTS } from "./event-types.ts"

export const PELLOWBY = "event-pellowby-foods-renewal"

/**
 * The tolerance of 25 minutes is the largest allowed for a lead of 30, so tests can exceed the
 * limit by adding one.
 */
export const NEW_AUTOMATION = {
  name: "Brief me",
  instructions: "Prepare me for this meeting.",
  trigger: { kind: "event", eventType: MEETING_STARTS, offsetMinutes: -30, lateToleranceMinutes: 25, filter: {} },
  postTarget: "new",
  connectors: [],
  source: "modal",
} satisfies AutomationCreate

/** Starts a backend in which runs start and finish without delay, and Mara has no automations. */
export const connectAutomations = async () => {
  const connection = await connectWeb()
  const { api, world } = connection
  world.assistant.switches.pace = INSTANT
  world.automations.queueMs = 0
  // The filter returns a new array, so removing automations from the store's list doesn't disturb
  // the loop.
  world.automations.all.filter(({ ownerId }) => ownerId === MARA.id).forEach(world.automations.remove)
  return {
    ...connection,
    automations: api.automations,
    // Given fields replace whole defaults, so a new trigger must be complete. A second automation
    // needs another name, because names can't repeat.
    create: (fields: Partial<AutomationCreate> = {}) =>
      run(api.automations.createAutomation({ payload: { ...NEW_AUTOMATION, ...fields } })),
    /** Waits until the newest run has ended, and returns it. */
    untilEnded: () =>
      vi.waitUntil(() => world.automations.runs.find((each, place) => place === 0 && each.endedAt), { interval: 5 }),
  }
}
