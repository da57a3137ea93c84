// @vitest-environment happy-dom
import { act, fireEvent, screen } from "@testing-library/react"
import { expect, test } from "vitest"
import type { Fault } from "#local/backend/controls.ts"
import { CRM_NOTE } from "#local/backend/automations/templates.ts"
import { MARA } from "#local/backend/world.ts"
import { renderApp, renderPage } from "#testing/render-app.tsx"
import { until } from "#testing/time.ts"
import { AutomationsGate } from "../automations-gate.tsx"
import { AUTOMATIONS_ON, backendWithAutomation, chooseFromMenu } from "../automations.fixture.ts"
import { AutomationsPage } from "./automations-page.tsx"

const LIST_FAILS: Fault = { method: "GET", path: "/api/v1/automations", refuse: { status: 503 }, times: 99 }

const showPage = async (fault?: Fault) => {
  const { backend } = await backendWithAutomation()
  if (fault) backend.controls.addFault(fault)
  const app = await renderApp(<AutomationsPage />, { backend, flags: AUTOMATIONS_ON })
  const fromTemplate = () => app.world.automations.all.filter(({ templateId }) => templateId === CRM_NOTE.id)
  return { ...app, fromTemplate }
}

const ready = async (checked: boolean) => {
  const find = () => screen.queryByRole<HTMLButtonElement>("switch", { name: CRM_NOTE.name, checked })
  await until(() => find()?.disabled === false)
  return find()!
}
const [OFF, ON] = [false, true]

test("a template's switch creates one automation and then toggles it, also while the list can't be read", async () => {
  const { controls, fromTemplate } = await showPage()
  const off = await ready(OFF)
  controls.addFault(LIST_FAILS)
  fireEvent.click(off)
  fireEvent.click(await ready(ON))
  await ready(OFF)
  expect(fromTemplate().map(({ enabled }) => enabled)).toEqual([false])

  controls.clearFaults()
  fireEvent.click(await ready(OFF))
  await ready(ON)
  expect(fromTemplate().map(({ enabled }) => enabled)).toEqual([true])
  expect(screen.getAllByText(CRM_NOTE.name)).toHaveLength(2)
})

test("the second click of a double click doesn't reach the switch that has moved under the pointer", async () => {
  const { fromTemplate } = await showPage()
  fireEvent.click(await ready(OFF))
  fireEvent.click(await ready(ON), { detail: 2 })
  await ready(ON)
  expect(fromTemplate().map(({ enabled }) => enabled)).toEqual([true])
})

test("a refused switch says why, and its toast tries again", async () => {
  const { fromTemplate, world } = await showPage()
  world.calendar.providers.delete(MARA.id)
  fireEvent.click(await ready(OFF))
  await screen.findByText(`Couldn't turn on ${CRM_NOTE.name}`)
  await screen.findByText("Connect your calendar to use this event")
  world.calendar.providers.set(MARA.id, "google-calendar")
  fireEvent.click(screen.getByText("Try again"))
  await ready(ON)
  expect(fromTemplate()).toHaveLength(1)
})

test("the toast of an earlier refusal doesn't create a second automation", async () => {
  const { controls, fromTemplate } = await showPage({ method: "POST", path: "/api/v1/automations", drop: true })
  fireEvent.click(await ready(OFF))
  await screen.findByText("Try again")
  fireEvent.click(await ready(OFF))
  await ready(ON)
  fireEvent.click(screen.getByText("Try again"))
  fireEvent.click(await ready(ON))
  await ready(OFF)
  const creations = controls.requestsTo("/api/v1/automations").filter(({ method }) => method === "POST")
  expect([creations.length, fromTemplate().length]).toEqual([2, 1])
})

test("a failed first read replaces the lists, and a failed refresh keeps them", async () => {
  const { controls } = await showPage(LIST_FAILS)
  await screen.findByText("Couldn't load automations")
  expect(screen.queryByText("New automation")).toBeNull()
  controls.clearFaults()
  fireEvent.click(screen.getByText("Try again"))
  await screen.findByText("Brief me")

  controls.addFault(LIST_FAILS)
  act(() => void window.dispatchEvent(new Event("focus")))
  await screen.findByText("Couldn't refresh.")
  expect(screen.getByText("Brief me")).toBeDefined()
})

test("the sort menu reorders the rows, until the page is left", async () => {
  const { automation, backend } = await backendWithAutomation()
  const { id: _id, ...fields } = automation
  backend.world.automations.add(MARA, { ...fields, name: "A paused one", enabled: false })
  const routes = { "/automations": <AutomationsPage />, "/home": null }
  const { goTo, history } = await renderApp(null, { at: "/automations", backend, flags: AUTOMATIONS_ON, routes })
  const names = () => screen.getAllByText(/^(A paused one|Brief me)$/).map(({ textContent }) => textContent)
  await screen.findByText("Brief me")
  expect(names()).toEqual(["Brief me", "A paused one"])
  await chooseFromMenu(/^Sort automations/, "Name")
  await screen.findByRole("button", { name: "Sort automations: Name" })
  expect(names()).toEqual(["A paused one", "Brief me"])
  await goTo("/home")
  await act(async () => history.back())
  await screen.findByRole("button", { name: "Sort automations: Next run" })
})

test("without the flag the gate replaces the URL with Home's", async () => {
  const { address, history } = await renderPage(<AutomationsGate>Guarded</AutomationsGate>, { at: "/automations" })
  await until(() => address() === "/home")
  expect([history.length, screen.queryByText("Guarded")]).toEqual([1, null])
})
