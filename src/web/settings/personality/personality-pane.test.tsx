// @vitest-environment happy-dom
import { fireEvent, screen, within } from "@testing-library/react"
import { expect, test } from "vitest"
import { MARA } from "#local/backend/world.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderApp } from "#testing/render-app.tsx"
import { stopClock, until } from "#testing/time.ts"
import { PersonalityStep } from "#web/api/personality/personality.ts"
import { PersonalityPane } from "./personality-pane.tsx"

const PATH = "/api/v1/personality/settings"

const choose = (name: string) => fireEvent.click(screen.getByRole("radio", { name }))
const chosen = () => screen.getAllByRole("radio", { checked: true }).map((radio) => radio.getAttribute("aria-label"))

const showPane = async () => {
  const app = await renderApp(<PersonalityPane />)
  await screen.findAllByRole("radio")
  const saves = () =>
    app.controls
      .requestsTo(PATH)
      .filter(({ method }) => method === "PUT")
      .map(({ body }) => JSON.parse(body))
  const untilSaved = (count: number) => until(() => saves().length === count && !screen.queryByText("Saving…"))
  return { ...app, saves, untilSaved, pass: stopClock() }
}

test("changes are debounced and merged, and those made during a save follow it", async () => {
  const tracked = recordAnalytics()
  const { controls, pass, saves, untilSaved } = await showPane()
  controls.addFault({ method: "PUT", path: PATH, delayMs: 5000 })
  choose("Analytical")
  await pass(299)
  choose("Conversational")
  choose("Proactive")
  await pass(300)
  await until(() => saves().length === 1)
  choose("Concise")
  await pass(300)
  expect(screen.getByText("Saving…")).toBeDefined()
  expect(saves()).toEqual([{ communicationStyle: 3, initiative: 3 }])

  await pass(5000)
  await untilSaved(2)
  expect(saves()[1]).toEqual({ informationDepth: 1 })
  expect(tracked[0]).toEqual(["personality.scale.changed", { scale: "communicationStyle", value: 1 }])
  const depth = within(screen.getByRole("group", { name: "Information depth" }))
  expect(depth.getByRole("paragraph").textContent).toMatch(/^Angles for Corlane/)
})

test("a failed save reverts only its own scale: earlier saves stay, and waiting changes are sent", async () => {
  const { controls, pass, saves, untilSaved, world } = await showPane()
  choose("Analytical")
  await pass(300)
  await untilSaved(1)

  controls.addFault({ method: "PUT", path: PATH, refuse: { status: 500 } })
  choose("Proactive")
  await pass(300)
  await untilSaved(2)
  expect(screen.getByRole("alert").textContent).toBe("Couldn't save your change. Please try again.")
  expect(chosen()).toEqual(["Analytical", "Balanced (default)", "Balanced (default)", "Balanced (default)"])

  controls.addFault({ method: "PUT", path: PATH, delayMs: 1000, refuse: { status: 500 } })
  choose("Challenging")
  await pass(300)
  await until(() => saves().length === 3)
  choose("Detailed")
  await pass(1000)
  await untilSaved(4)
  expect(screen.getByRole("alert")).toBeDefined()
  expect(chosen()).toEqual(["Analytical", "Balanced (default)", "Balanced (default)", "Detailed"])
  expect(Object.values(world.personality.of(MARA.id))).toEqual([1, 2, 2, 3])
})

test("the scales stay when the read after a save fails, and are read again after a failed save", async () => {
  const { controls, pass, untilSaved, world } = await showPane()
  controls.addFault({ method: "GET", path: PATH, refuse: { status: 500 }, times: Infinity })
  choose("Analytical")
  await pass(300)
  await untilSaved(1)
  // The second save's round trip gives the failed read time to arrive.
  choose("Concise")
  await pass(300)
  await untilSaved(2)
  expect(screen.queryByRole("alert")).toBeNull()
  expect(chosen()).toEqual(["Analytical", "Balanced (default)", "Balanced (default)", "Concise"])

  controls.addFault({ method: "PUT", path: PATH, refuse: { status: 500 } })
  choose("Proactive")
  await pass(300)
  await untilSaved(3)
  await until(() => screen.queryByRole("alert"))
  expect(chosen()).toEqual(["Analytical", "Balanced (default)", "Balanced (default)", "Concise"])
  controls.clearFaults()
  world.personality.change(MARA.id, { assertiveness: PersonalityStep.make(3) })
  await pass(10_000)
  await until(() => chosen()[2] === "Challenging")
})

test("a change that still waits for the debounce when the pane closes is not sent", async () => {
  const { pass, rerender, saves, untilSaved } = await showPane()
  choose("Analytical")
  rerender(<PersonalityPane key="reopened" />)
  await pass(1000)
  await until(() => screen.queryByRole("radio", { name: "Concise" }))
  choose("Concise")
  await pass(300)
  await untilSaved(1)
  expect(saves()).toEqual([{ informationDepth: 1 }])
})

test("a change made in another tab arrives with the focus, and leaves one that isn't saved yet alone", async () => {
  const { pass, untilSaved, world } = await showPane()
  choose("Concise")
  world.personality.change(MARA.id, { assertiveness: PersonalityStep.make(3) })
  fireEvent.focus(window)
  await until(() => chosen()[2] === "Challenging")
  expect(chosen()[3]).toBe("Concise")
  await pass(300)
  await untilSaved(1)
})

test("a failed read shows the alert and no scales", async () => {
  const backend = await connectToLocalBackend()
  backend.controls.addFault({ path: PATH, refuse: { status: 500 } })
  await renderApp(<PersonalityPane />, { backend })
  expect((await screen.findByRole("alert")).textContent).toMatch(/^Unable to load personality settings/)
  expect(screen.queryByRole("radio")).toBeNull()
})
