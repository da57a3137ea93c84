// @vitest-environment happy-dom
import { fireEvent, screen } from "@testing-library/react"
import { expect, onTestFinished, test, vi } from "vitest"
import { connectWithAllScopes } from "#local/backend/connectors/connector-seed.ts"
import { MARA } from "#local/backend/world.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { until } from "#testing/time.ts"
import type { EntityCardAction } from "#web/api/actions/action-records.ts"
import { installPopup } from "#web/connectors/oauth/popup.fixture.ts"
import { settingsModalAtom } from "#web/settings/settings-modal-state.ts"
import { button, pressWhenEnabled } from "../cards.fixture.ts"
import { askForCards } from "../stored-cards.fixture.tsx"

/**
 * Waits for the text, because the outcome of a press arrives asynchronously.
 */
const shows = (text: string) => until(() => screen.queryByText(text))

test("An offer that can't be turned on says so and stays open; turned on, it stays so after a reload", async () => {
  const { controls, loadPage, world } = await askForCards("Automate my HubSpot notes")
  const { change } = await loadPage()
  // The first press is refused, which must bring up the failure message and put the card back to
  // waiting.
  controls.addFault({ path: /card-action/, refuse: { status: 500 } })
  await pressWhenEnabled("Turn on")
  await shows("Couldn't turn on Log meetings in HubSpot")
  screen.getByText("Waiting on you")

  // Holds the second request open so that the card can be examined while it is in flight.
  const release = controls.hold({ path: /card-action/ })
  await pressWhenEnabled("Turn on")
  // The remounted card must still have its buttons disabled. That works only because the state
  // lives in an atom keyed by thread, message and automation, and not in the component.
  change({ keyPrefix: "remounted" })
  expect([button("Skip").disabled, button("Turn on").disabled]).toEqual([true, true])
  release()
  await shows("Turned on")
  // Exactly one automation: neither the refused press nor the remount may have made another.
  expect(world.automations.all.filter(({ templateId }) => templateId === "crm-note")).toHaveLength(1)

  await loadPage()
  screen.getByText("Turned on")
  expect(button("Turn on").disabled).toBe(true)
})

test("An automation is paused from its card, also when only the answer is lost", async () => {
  const { controls, loadPage, world } = await askForCards("Automate my meeting prep")
  // Found before the press and read again at the end, to see that the backend really paused it.
  const automation = world.automations.all.find(({ templateId }) => templateId === "meeting-prep")!
  const { container } = await loadPage()
  expect(container.textContent).toContain("Lead time1 hour")
  // The backend carries out the action but its answer gets lost, so the card has to learn the
  // outcome from the stored message.
  controls.addFault({ path: /card-action/, drop: "answer" })
  await pressWhenEnabled("Pause")
  await shows("Paused")
  expect(automation.enabled).toBe(false)
})

test("An automation that is gone shows as deleted, not as a failure", async () => {
  const { loadPage, world } = await askForCards("Automate my meeting prep")
  // The card still comes from the message, while the automation behind it no longer exists. The
  // filter makes a list of its own, so removing entries doesn't disturb the loop.
  world.automations.all.filter(({ ownerId }) => ownerId === MARA.id).forEach(world.automations.remove)
  await loadPage()
  await pressWhenEnabled("Pause")
  await shows("Deleted")
  expect(screen.queryByText(/^Couldn't/)).toBeNull()
})

test("An offer names its connectors, or leads to their settings, and can't be taken before its message is stored", async () => {
  const { loadPage } = await askForCards("Automate my HubSpot notes")
  // Without a message id the card gets no onPress, so "Turn on" stays disabled to the end of the
  // test, while the way to the settings works regardless.
  const { actions, change, registry } = await loadPage({ messageId: undefined })
  const offer = actions[0] as EntityCardAction
  const connected = { connected: true, needsReauth: false, needsApprovalTools: 0 }
  // Only the first is marked as required, so that both forms of the line are covered.
  const connectors = [
    { ...connected, id: "hubspot", required: true },
    { ...connected, id: "notion" },
  ]
  change({ actions: [{ ...offer, connectors }] })
  const lines = screen.getAllByRole("listitem").map(({ textContent }) => textContent)
  expect(lines).toEqual(["HubSpot (required) · Connected", "Notion · Connected"])
  change({ actions: [{ ...offer, connectors: [] }] })
  // The button is in the document from the start but invisible until the card has a handler for
  // it, so the test waits for the class to go.
  await until(() => !button("Connect").classList.contains("invisible"))
  fireEvent.click(button("Connect"))
  expect(registry.get(settingsModalAtom)).toMatchObject({ open: true, section: "connectors" })
  expect(button("Turn on").disabled).toBe(true)
})

/** The run needs Notion, whose connection has expired. */
const failedRun = async () => {
  const cards = await askForCards("Run Pipeline notes for Idris now")
  const { world } = cards
  // A run gets its thread only after it has started, and the page is loaded from that thread.
  const run = await vi.waitUntil(() => world.automations.runs.find(({ threadId }) => threadId))
  const thread = world.threads.all.find(({ id }) => id === run.threadId)!
  // Silences console warnings for the test and restores them when it finishes.
  const warnings = vi.spyOn(console, "warn").mockImplementation(() => {})
  onTestFinished(() => warnings.mockRestore())
  return {
    ...cards,
    run,
    loadPage: () => cards.loadPage({}, thread),
    // Renews the connection directly in the backend, in place of going through the popup.
    reconnect: () => connectWithAllScopes(world.connectors, MARA, "notion"),
    reruns: () => cards.controls.requestsTo(/rerun$/).length,
  }
}

test("After a reconnect that reloads the page, the run is retried by itself, once", async () => {
  const { loadPage, reconnect, reruns, run } = await failedRun()
  const [events, popup] = [recordAnalytics(), installPopup()]
  await loadPage()
  await pressWhenEnabled("Reconnect")
  // An address in the popup shows that the reconnect has started; only then is the connection
  // renewed.
  await until(() => popup.location.href)
  reconnect()

  // Nobody presses Retry after this load, so "Retried" can come only from the retry that the
  // reconnect left waiting.
  await loadPage()
  await shows("Retried")
  await until(() => run.outcome === "succeeded")
  expect(events).toEqual([
    ["automations.ui.retry", { runId: run.id, failureCode: "connector_missing", source: "message" }],
  ])

  // Another load must not use the waiting retry a second time: the count of rerun requests stays
  // at 1.
  await loadPage()
  await until(() => screen.queryByRole("button", { name: "Retry" }))
  expect([screen.queryByText("Retried") !== null, button("Retry").disabled, reruns()]).toEqual([true, true, 1])
})

test("A reconnect that can't start leaves no retry waiting, and a refused retry can be pressed again", async () => {
  const { controls, loadPage, reconnect, reruns, run, world } = await failedRun()
  installPopup()
  await loadPage()
  // Refuses the request that starts the reconnect, so no retry may be kept for later.
  controls.addFault({ method: "POST", path: /notion/, refuse: { status: 500 } })
  await pressWhenEnabled("Reconnect")
  await shows("Couldn't connect Notion")
  reconnect()

  await loadPage()
  controls.addFault({ path: /rerun$/, refuse: { status: 500 } })
  await pressWhenEnabled("Retry")
  await shows("Couldn't retry this run")
  // The one request is the refused press. A retry left over from the failed reconnect would make
  // it two.
  expect(reruns()).toBe(1)

  world.automations.remove(world.automations.all.find(({ id }) => id === run.automationId)!)
  await pressWhenEnabled("Retry")
  await shows("Retried")
})
