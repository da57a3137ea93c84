// @vitest-environment happy-dom
import { act, fireEvent, screen } from "@testing-library/react"
import { AsyncResult } from "effect/reactivity"
import { expect, onTestFinished, test, vi } from "vitest"
import { MARA } from "#local/backend/world.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { installMainProcess } from "#testing/main-process.ts"
import { recordConsole } from "#testing/page.ts"
import { renderApp } from "#testing/render-app.tsx"
import { stopClock, until } from "#testing/time.ts"
import { CLOCK_TICK_MS } from "#web/api/hooks/use-clock.ts"
import { READ_RETRY } from "#web/api/hooks/use-query.ts"
import "#web/conversation/composer/message-composer.tsx"
import { activeMeetingQuery } from "#web/meetings/live/use-active-meeting.ts"
import { MeetingActionsProvider } from "#web/meetings/actions/meeting-actions-context.tsx"
import { makeEarlyActions } from "#web/meetings/shell/early-actions.ts"
import { HomePage } from "./home-page.tsx"
import { WebHomePage } from "./web-home-page.tsx"

const LATCH = `desktop-shell:activation-latch:${MARA.id}`
const ACTIVATION = "/api/v1/desktop/activation"

const { actions } = makeEarlyActions(() => {})
const desktopHome = (
  <MeetingActionsProvider actions={actions}>
    <HomePage />
  </MeetingActionsProvider>
)
const webHome = (
  <MeetingActionsProvider actions={actions}>
    <WebHomePage />
  </MeetingActionsProvider>
)

/** Mara with this many recorded calls, in the desktop app. */
const withCalls = async (count: number, latch?: string) => {
  installMainProcess()
  onTestFinished(() => localStorage.clear())
  if (latch) localStorage.setItem(LATCH, latch)
  const backend = await connectToLocalBackend()
  const { calls } = backend.world
  for (let call = 0; call < count; call++) calls.end(calls.addRecording(MARA.id, { meetingTitle: "Call" }))
  return backend
}

const heading = (level: number) => screen.queryAllByRole("heading", { level }).at(-1)?.textContent
const lockedPrompts = () =>
  screen.queryAllByRole("button").filter((button) => button.getAttribute("aria-disabled") === "true")
const composer = () => screen.queryByRole<HTMLTextAreaElement>("textbox", { name: "Message input" })

test.each([
  [0, undefined, "Hello, Mara. Let's get you ready for that call.", "As Orvo learns…", 2, false, "new"],
  [2, "new ", "Hello, Mara. Let's get you ready for that call.", "As Orvo learns…", 1, true, "first_call"],
  [2, "activated", "Welcome back, Mara.", "Get started", 0, true, "activated"],
] as const)(
  "after %i calls, with %s reached before",
  async (count, latch, greeting, title, locked, hasComposer, latched) => {
    const events = recordAnalytics()
    await renderApp(desktopHome, { backend: await withCalls(count, latch) })
    await until(() => heading(1) && heading(2) === title)
    expect([heading(1), lockedPrompts().length, composer() !== null]).toEqual([greeting, locked, hasComposer])
    expect(localStorage.getItem(LATCH)).toBe(latched)
    expect(events).toContainEqual([
      "desktop.home.landing.viewed",
      { activation_state: latched, completed_call_count: count },
    ])
  },
)

test("a prompt that unlocks while the page is open can be chosen, and says so once", async () => {
  const events = recordAnalytics()
  const backend = await withCalls(0)
  const threadId = backend.world.threads.all.find(({ ownerId }) => ownerId === MARA.id)!.id
  const recording = backend.world.calls.addRecording(MARA.id, { meetingTitle: "Call", threadId })
  const { registry } = await renderApp(desktopHome, { backend })
  await until(() => lockedPrompts().length === 2 && AsyncResult.isSuccess(registry.get(activeMeetingQuery)))
  fireEvent.click(lockedPrompts()[0]!)
  backend.world.calls.end(recording)
  act(() => registry.refresh(activeMeetingQuery))
  await until(() => lockedPrompts().length === 1 && composer())
  fireEvent.click(screen.getByRole("button", { name: /^Debrief your last call/ }))
  await until(() => backend.world.threads.all.at(-1)?.title === "Debrief your last call")
  expect(events.map(([name, properties]) => [name, properties?.["prompt_key"]]).filter(([, key]) => key)).toEqual([
    ["desktop.home.quickprompt.unlocked", "debrief_last_call"],
    ["desktop.home.quickprompt.invoked", "debrief_last_call"],
  ])
})

test("the row of a meeting that has begun shows whether a click starts Orvo, or that Orvo waits for the call", async () => {
  const backend = await withCalls(0)
  const requested: Array<string> = []
  const main = installMainProcess({ "capture:requested-meetings-get": () => requested })
  const webex = { title: "Webinar", startsInMinutes: -5, meetingLink: "https://acme.webex.com/meet/mara" }
  backend.world.calendar.addMeeting(MARA, webex)
  await renderApp(desktopHome, { backend })
  await until(() => screen.queryByRole("button", { name: "Open call thread for Webinar" }))
  await until(() => screen.queryByRole("button", { name: /^Start Orvo and open call thread for/ }))
  expect(screen.getAllByText("Start Orvo")).toHaveLength(1)
  requested.push("event-vessim-freight-pilot-review")
  await main.push("capture:requested-meetings-changed")
  await until(() => screen.queryByText("Starts when you join"))
  expect(screen.queryByText("Start Orvo")).toBeNull()
  requested.pop()
  await main.push("capture:requested-meetings-changed")
  await until(() => screen.queryByText("Start Orvo"))
})

test("without the count nothing more is unlocked until it has been read again, and the page doesn't wait", async () => {
  const backend = await withCalls(3)
  backend.controls.addFault({ path: ACTIVATION, refuse: { status: 500 } })
  const advance = stopClock()
  await renderApp(desktopHome, { backend })
  await until(() => lockedPrompts().length === 2)
  expect(heading(1)).toBe("Hello, Mara. Let's get you ready for that call.")
  await advance(READ_RETRY.firstMs)
  await until(() => lockedPrompts().length === 0 && composer())
})

test("the greeting of a page that stayed open overnight follows the time of day", async () => {
  const pickFirst = vi.spyOn(Math, "random").mockReturnValue(0)
  onTestFinished(() => pickFirst.mockRestore())
  const backend = await withCalls(0)
  const advance = stopClock()
  vi.setSystemTime(new Date().setHours(18))
  await renderApp(desktopHome, { backend, flags: { enable_conversational_onboarding: true } })
  await until(() => heading(1) === "Good evening, Mara.")
  vi.setSystemTime(new Date().setHours(24 + 9))
  await advance(CLOCK_TICK_MS)
  expect(heading(1)).toBe("Good morning, Mara.")
})

test("a browser's home asks for no count, and its first prompt invokes the skill", async () => {
  const { controls, world } = await renderApp(webHome)
  await until(() => heading(1) === "Welcome, Mara. Let's get to work." && controls.requestsTo(/skills/).length > 0)
  await until(() => {
    const button = screen.queryByRole("button", { name: /^Research a prospect/ })
    return button && composer()
  })
  fireEvent.click(screen.getByRole("button", { name: /^Research a prospect/ }))
  await until(() => world.threads.all.at(-1)?.title === "Research a prospect")
  expect(world.threads.all.at(-1)?.messages[0]?.content).toBe("Prospect research")
  expect(controls.requestsTo(ACTIVATION)).toEqual([])
})

test("the text comes back when its thread couldn't be started", async () => {
  recordConsole("error")
  const { controls } = await renderApp(webHome)
  controls.addFault({ method: "POST", path: "/api/v1/threads", refuse: { status: 500 } })
  await until(composer)
  fireEvent.change(composer()!, { target: { value: "Who is Ada?" } })
  fireEvent.keyDown(composer()!, { key: "Enter" })
  await until(() => screen.queryByText("Couldn't start a new thread"))
  expect(composer()?.value).toBe("Who is Ada?")
})
