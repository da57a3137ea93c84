// @vitest-environment happy-dom
import { act, fireEvent, screen } from "@testing-library/react"
import { expect, test } from "vitest"
import type { Fault } from "#local/backend/controls.ts"
import { PRIYA } from "#local/backend/team/individuals.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderApp } from "#testing/render-app.tsx"
import { stopClock, until } from "#testing/time.ts"
import { READ_RETRY } from "#web/api/hooks/use-query.ts"
import { OnboardingWizard } from "./onboarding-wizard.tsx"
import { wizardStateStore } from "./wizard-state-store.ts"

/**
 * The tests write and read this entry directly, so it must match the key that the store uses.
 */
const KEY = "onboarding.wizard.state"
/**
 * The async act also flushes updates from promises that settle soon after the click; slower
 * answers are awaited with until.
 */
const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole("button", { name })))

/**
 * The fault and the stored progress go in before the render, because the wizard takes its stored
 * progress from the first render only.
 */
const showWizard = async (stored?: object, fault?: Fault) => {
  const backend = await connectToLocalBackend({ userId: PRIYA.id })
  if (fault) backend.controls.addFault(fault)
  if (stored) sessionStorage.setItem(KEY, JSON.stringify(stored))
  return renderApp(<OnboardingWizard />, { backend })
}

// Text that isn't JSON and an unknown step both read as no progress. An unknown pain point is
// dropped on its own, and a missing setupUrlInput becomes null, so the rest of the progress is
// kept.
test.each([
  ["{", null],
  [{ step: "finale", painPoints: [], websiteSavedHost: null }, null],
  [
    { step: "setup", painPoints: ["miss_key_details", "no_coffee"], websiteSavedHost: null },
    { step: "setup", painPoints: ["miss_key_details"], websiteSavedHost: null, setupUrlInput: null },
  ],
])("the stored progress %j reads as %j", (stored, state) => {
  sessionStorage.setItem(KEY, typeof stored === "string" ? stored : JSON.stringify(stored))
  expect(wizardStateStore.read()).toEqual(state)
  sessionStorage.clear()
})

test("the selection is saved before the next step, and is empty after going back", async () => {
  const { controls, world } = await showWizard()
  // One request is refused: the first Continue fails and stays on the step, and the second, with
  // the same selection, is saved.
  controls.addFault({ path: "/api/v1/onboarding/pain-points", refuse: { status: 500 } })
  await press("I miss key details and action items during calls")
  await press("Continue")
  await until(() => screen.queryByText("We couldn't save your selection. Try again."))
  await press("Continue")
  await until(() => screen.queryByText("Here’s what it looks like to work together."))
  expect(world.onboarding.of(PRIYA.id).painPoints).toEqual(["miss_key_details"])
  await press("Back")
  expect(screen.queryAllByRole("button", { pressed: true })).toEqual([])
})

test("an error from saving the selection is gone after going back", async () => {
  const { controls } = await showWizard()
  controls.addFault({ path: "/api/v1/onboarding/pain-points", refuse: { status: 500 } })
  await press("I miss key details and action items during calls")
  await press("Continue")
  await until(() => screen.queryByRole("alert"))
  // The second press on the pain point takes it off again, so Continue sends nothing and moves on,
  // and Back then returns to a step that must no longer show the old error.
  for (const name of ["I miss key details and action items during calls", "Continue", "Back"]) await press(name)
  expect(screen.queryByRole("alert")).toBeNull()
})

// Both rows must land on the middle step, one from either side; a second move would reach the far
// end of the wizard.
test.each([
  ["Continue", "pain-points"],
  ["Back", "setup"],
])("a double click on %s moves by one step", async (name, step) => {
  await showWizard({ step, painPoints: [], websiteSavedHost: null, setupUrlInput: null })
  const button = screen.getByRole("button", { name })
  // A browser counts the clicks of a double click in detail, 1 and then 2, so the test has to pass
  // the count itself.
  for (const detail of [1, 2]) await act(async () => void fireEvent.click(button, { detail }))
  expect(screen.getByRole("heading", { level: 1 }).textContent).toBe("Here’s what it looks like to work together.")
})

test("the last step and the website typed there survive every reload", async () => {
  const page = await showWizard({ step: "setup", painPoints: [], websiteSavedHost: null, setupUrlInput: null })
  fireEvent.change(screen.getByRole("textbox"), { target: { value: "halvorn.example" } })
  page.unmount()
  const reloaded = await renderApp(<OnboardingWizard />, page)
  reloaded.unmount()
  // The second reload catches progress that survives being read once but isn't kept for the next
  // time.
  await renderApp(<OnboardingWizard />, page)
  expect(screen.getByRole("textbox")).toHaveProperty("value", "halvorn.example")
})

test("a calendar can be connected once its status, which couldn't be read at first, has been read again", async () => {
  const advance = stopClock()
  const stored = { step: "setup", painPoints: [], websiteSavedHost: null, setupUrlInput: null }
  await showWizard(stored, { path: "/api/v1/google/oauth/status", refuse: { status: 503 } })
  expect(screen.getByRole("button", { name: "Connect calendar" })).toHaveProperty("disabled", true)
  // Each turn moves the stopped clock by the first retry delay, until a read succeeds and the
  // provider's own button replaces the disabled one.
  while (!screen.queryByRole("button", { name: "Connect Google Calendar" })) await advance(READ_RETRY.firstMs)
})

test("a failed completion can be retried, and is tracked with the user's progress", async () => {
  const events = recordAnalytics()
  const { address, controls, world } = await showWizard({
    step: "setup",
    painPoints: ["miss_key_details"],
    websiteSavedHost: null,
    setupUrlInput: "http://halvorn.example/about",
  })
  controls.addFault({ path: "/api/v1/onboarding/complete", refuse: { status: 500 } })
  await press("Continue")
  await until(() => screen.queryByText("We couldn't complete your onboarding. Try again."))
  await press("Skip")
  await until(() => address().startsWith("/onboarding/discover"))
  expect(sessionStorage.getItem(KEY)).toBeNull()

  const research = controls.requestsTo("/api/v1/web-research/kickoff").map(({ body }) => JSON.parse(body))
  // A single request shows that Skip didn't send the website again after the failed Continue, and
  // the typed http address went out as https.
  expect(research).toEqual([{ url: "https://halvorn.example/about", sourceLabel: "onboarding:" }])
  const thread = world.threads.all.find(({ ownerId }) => ownerId === PRIYA.id)
  expect(address()).toBe(`/onboarding/discover?welcome=1&thread=${thread!.id}`)
  // The website counts as saved even though the step was skipped in the end, because its host was
  // recorded before the completion failed.
  const setup = { calendarConnected: false, calendarBlocked: false, urlSaved: true }
  // skippedWorkflowStages is true since the wizard started at the last step, so the demo's stages
  // were never played.
  expect(events.filter(([name]) => name.startsWith("onboarding."))).toEqual([
    ["onboarding.step.viewed", { step: "setup" }],
    ["onboarding.website.saved", { urlHost: "halvorn.example" }],
    ["onboarding.setup.skipped", setup],
    ["onboarding.completed", { painPointCount: 1, ...setup, skippedWorkflowStages: true, skippedSetup: true }],
  ])
})
