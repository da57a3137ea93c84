// @vitest-environment happy-dom
import { act, fireEvent, screen } from "@testing-library/react"
import { expect, test } from "vitest"
import { runTurn } from "#local/backend/assistant/turns/run-turn.ts"
import { INSTANT } from "#local/backend/assistant/turns/switches.ts"
import { renderApp } from "#testing/render-app.tsx"
import { stopClock, until } from "#testing/time.ts"
import { AUTOMATIONS_ON, backendWithAutomation } from "#web/automations/automations.fixture.ts"
import { useForwardUserEvents } from "#web/automations/live/use-automation-live-sync.ts"
import { addOrvoModalOpenAtom } from "#web/meetings/bots/add-orvo-modal-state.ts"
import { AutomationRunPage } from "./automation-run-page.tsx"

const LATER = "The result shows up here when the run ends."

const showRun = async (automationId?: string) => {
  const setting = await backendWithAutomation()
  const { automation, backend } = setting
  const run = setting.addRun()
  let forward: ReturnType<typeof useForwardUserEvents> = () => {}
  const Shell = () => {
    const emit = useForwardUserEvents()
    forward = emit
    return <AutomationRunPage automationId={automationId ?? automation.id} runId={run.id} notFound="Not found" />
  }
  const open = () => renderApp(<Shell />, { backend, flags: AUTOMATIONS_ON })
  backend.world.on("threads", (event) => forward([event]))
  return { ...setting, run, open, controls: backend.controls, world: backend.world }
}

test("a queued run can't be answered, and shows its conversation once it has ended", async () => {
  const pass = stopClock()
  const { automation, open, run, world } = await showRun()
  await open()
  await until(() => screen.queryByText(`Queued… ${LATER}`))
  expect(screen.getByLabelText("Message input")).toHaveProperty("disabled", true)
  await until(() => !screen.queryByLabelText("Loading runs"))

  const { id } = world.threads.add({ ownerId: automation.ownerId, title: "Run", isUnlisted: true })
  run.runThreadId = id
  await pass(1)
  act(() => world.automations.endRun(automation, run, { outcome: "succeeded", summary: "Done" }))
  await until(() => screen.queryByRole("log", { name: "Conversation" }))
  expect(screen.getByText("Run succeeded").closest("[aria-live=polite]")).not.toBeNull()
})

test("a failed run is retried once for two clicks, and a refused retry can be repeated", async () => {
  const { automation, controls, open, run, world } = await showRun()
  world.automations.queueMs = 60_000
  world.automations.endRun(automation, run, {
    outcome: "failed",
    failureCode: "needs_approval",
    summary: "needs approval: mcp__hubspot__create_note",
  })
  const path = `/api/v1/automations/runs/${run.id}/rerun`
  controls.addFault({ path, refuse: { status: 503 } })
  await open()
  await screen.findByText("This run has no conversation, so there is nothing to read or reply to.")
  await screen.findByText("create_note")
  await screen.findByText("Nothing posted")

  const retry = screen.getByRole("button", { name: "Retry" })
  fireEvent.click(retry)
  await screen.findByText("Couldn't retry this run")
  retry.focus()
  fireEvent.click(retry)
  fireEvent.click(retry)
  await screen.findByText(`Queued… ${LATER}`)
  expect(screen.queryByText("Nothing posted")).toBeNull()
  await until(() => screen.getByLabelText("Run details").contains(document.activeElement))
  expect(controls.requestsTo(path)).toHaveLength(2)
})

test("the cards of a run's conversation do what they do in any thread", async () => {
  const { automation, controls, open, run, world } = await showRun()
  const thread = world.threads.add({ ownerId: automation.ownerId, title: "Run", isUnlisted: true })
  world.assistant.switches.pace = INSTANT
  await runTurn(world, thread, { content: "Join my call" })
  await runTurn(world, thread, { content: "Connect Notion" })
  run.runThreadId = thread.id
  world.automations.endRun(automation, run, { outcome: "succeeded", summary: "Done" })

  const { registry } = await open()
  fireEvent.click(await screen.findByRole("button", { name: "Add Orvo to call" }))
  fireEvent.click(await screen.findByRole("button", { name: "Close" }))
  await until(() => JSON.stringify(thread.messages.at(-1)!.actions).includes("dismissed"))
  expect(screen.queryByText("Connect your tools")).toBeNull()
  expect([controls.requestsTo("/api/v1/agent/messages"), registry.get(addOrvoModalOpenAtom)]).toEqual([[], true])
})

test("a run that couldn't be loaded can be tried again", async () => {
  const { controls, open, run } = await showRun()
  controls.addFault({ path: `/api/v1/automations/runs/${run.id}`, refuse: { status: 503 } })
  await open()
  await screen.findByText("Couldn't load this run")
  fireEvent.click(screen.getByRole("button", { name: "Try again" }))
  await screen.findByText(`Queued… ${LATER}`)
  expect(screen.queryByText("Couldn't load this run")).toBeNull()
})

test("a run stays on its page when it can't be read again", async () => {
  const advance = stopClock()
  const { automation, controls, open, run, world } = await showRun()
  await open()
  await until(() => screen.queryByText(`Queued… ${LATER}`))
  const details = screen.getByLabelText("Run details")
  const path = `/api/v1/automations/runs/${run.id}`
  const reads = controls.requestsTo(path).length
  controls.addFault({ path, refuse: { status: 503 } })
  act(() => world.automations.endRun(automation, run, { outcome: "succeeded", summary: "Done" }))
  while (controls.requestsTo(path).length < reads + 2) await advance(1000)
  expect(details.isConnected).toBe(true)
})

test.each([
  ["another automation's", "00000000-0000-4000-8000-000000000009"],
  ["no id at all", "nothing"],
])("a run's URL with %s as its automation shows the not-found page", async (_, automationId) => {
  const { open } = await showRun(automationId)
  const { container } = await open()
  await until(() => !screen.queryByRole("status"))
  expect(container.textContent).toBe("Not found")
})
