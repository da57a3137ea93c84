// @vitest-environment happy-dom
import { act, fireEvent, screen } from "@testing-library/react"
import { expect, test } from "vitest"
import { MARA } from "#local/backend/world.ts"
import { renderApp } from "#testing/render-app.tsx"
import { until } from "#testing/time.ts"
import { AUTOMATIONS_ON, backendWithAutomation, chooseFromMenu } from "../automations.fixture.ts"
import { useAutomationSummaries } from "../summaries/use-automation-summaries.ts"
import { AutomationDetailPage } from "./automation-detail-page.tsx"

const REFUSED = { refuse: { status: 503 } }

/** Holds the list as the shell does, so that a page can open on one that is out of date. */
const Shell = ({ id }: { readonly id: string | null }) => (
  <>
    {useAutomationSummaries().summaries.length > 0 && <p>Listed</p>}
    {id && <AutomationDetailPage key={id} automationId={id} notFound="Not found" />}
  </>
)

const showShell = async () => {
  const setting = await backendWithAutomation()
  const app = await renderApp(<Shell id={null} />, { backend: setting.backend, flags: AUTOMATIONS_ON })
  await screen.findByText("Listed")
  return { ...app, ...setting, open: (id: string = setting.automation.id) => app.rerender(<Shell id={id} />) }
}

const section = (name: string) => screen.getByRole("region", { name }).textContent.slice(name.length)

test("an automation that the held list lacks is looked up with one fresh read", async () => {
  const { automation, controls, open, world } = await showShell()
  open("unknown")
  await screen.findByText("Not found")
  expect(controls.requestsTo("/api/v1/automations")).toHaveLength(2)

  const { id: _id, ...fields } = automation
  controls.addFault({ path: "/api/v1/automations", ...REFUSED })
  open(world.automations.add(MARA, { ...fields, name: "Made elsewhere" }).id)
  await screen.findByText("Couldn't load this automation")
  fireEvent.click(screen.getByText("Try again"))
  expect(await screen.findByRole("heading", { name: "Made elsewhere" })).toBeDefined()
})

test("the details tell each connector's state and what the runs have used", async () => {
  const { addRun, automation, controls, open } = await showShell()
  automation.connectors = ["hubspot", "linear", "notion"]
  Object.assign(addRun(), { connectorsUsed: ["drive"], skillsUsed: ["Follow-up email", "Deleted skill"] })
  controls.addFault({ path: /hubspot.*effective/, ...REFUSED, times: 99 })
  open()
  const retry = await screen.findByLabelText("Try again for HubSpot")
  controls.clearFaults()
  fireEvent.click(retry)
  await screen.findByText(/tools need approval/)
  expect(section("Connectors")).toBe("HubSpot · 2 tools need approvalLinear · Not connectedNotion · Needs reconnecting")

  const isDisabled = (name: string) => screen.queryByRole<HTMLButtonElement>("button", { name })?.disabled
  await until(() => isDisabled("Follow-up email") === false)
  expect([isDisabled("Google Drive"), isDisabled("Deleted skill")]).toEqual([false, true])
})

test("the switch sends one request for two quick toggles, and a refusal leaves it as it was", async () => {
  const { controls, open, path } = await showShell()
  open()
  const toggle = screen.getByLabelText<HTMLButtonElement>("Automation active")
  fireEvent.click(toggle)
  fireEvent.click(toggle)
  await screen.findByText("Paused")
  expect(controls.requestsTo(/able$/)).toHaveLength(1)

  controls.addFault({ path: `${path}/enable`, ...REFUSED })
  await until(() => !toggle.disabled)
  fireEvent.click(toggle)
  await screen.findByText("Couldn't turn on Brief me")
  expect([toggle.getAttribute("aria-checked"), toggle.disabled]).toEqual(["false", false])
})

test("a refused run is reported, and doesn't block the next, which is announced", async () => {
  const { controls, open, path, world } = await showShell()
  world.automations.queueMs = 60_000
  controls.addFault({ path: `${path}/run`, ...REFUSED })
  open()
  const runNow = async () => {
    await chooseFromMenu("Automation actions", "Run now")
    const dialog = await screen.findByRole("dialog")
    await until(() => dialog.contains(document.activeElement))
    expect(document.activeElement, "not on Cancel").toBe(dialog)
    fireEvent.click(await screen.findByText("Pellowby Foods: renewal"))
  }
  await runNow()
  await screen.findByText("Couldn't run Brief me")
  await runNow()
  await until(() => screen.queryByText(/· Manual$/))
  expect(section("Runs")).toMatch(/^UnreadToday at .* · ManualQueued$/)
  await screen.findByText("Run queued", { selector: "[aria-live]" })
})

test("runs that can't be read are never shown as none, and a failed refresh keeps them", async () => {
  const { addRun, controls, open, path } = await showShell()
  addRun()
  controls.addFault({ path: `${path}/runs`, ...REFUSED, times: 99 })
  open()
  await until(() => controls.requestsTo(`${path}/runs`).length > 1 && screen.queryByText("Couldn't load runs"))
  controls.clearFaults()
  fireEvent.click(screen.getByText("Try again"))
  await screen.findByText(/· Manual$/)

  controls.addFault({ path: `${path}/runs`, ...REFUSED, times: 99 })
  act(() => void window.dispatchEvent(new Event("focus")))
  await screen.findByText("Couldn't refresh.")
  expect(section("Runs")).toMatch(/Manual/)
})

test.each([
  [
    "a new name",
    () => fireEvent.change(screen.getByLabelText("Name"), { target: { value: "Mine" } }),
    { name: "Mine" },
  ],
  [
    "a choice of connectors",
    () => fireEvent.click(screen.getByLabelText("Slack")),
    { connectors: ["slack"], requiredConnectors: [] },
  ],
])("saving %s keeps what another tab changed in the other fields meanwhile", async (_, edit, patch) => {
  const { automation, controls, open, path, world } = await showShell()
  open()
  await chooseFromMenu("Automation actions", "Edit")
  await screen.findByLabelText("Slack")
  world.automations.change(automation, {
    instructions: "Written in another tab.",
    trigger: { ...automation.trigger, offsetMinutes: -30 },
    connectors: ["hubspot"],
    requiredConnectors: ["hubspot"],
  })
  act(() => void window.dispatchEvent(new Event("focus")))
  await screen.findByText("Written in another tab.")

  edit()
  fireEvent.click(screen.getByText("Save"))
  await until(() => !screen.queryByText("Save"))
  expect(controls.requestsTo(path).map(({ body }) => JSON.parse(body) as unknown)).toEqual([patch])
})
