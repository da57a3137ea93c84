// @vitest-environment happy-dom
import { act, fireEvent, screen, waitFor } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderApp } from "#testing/render-app.tsx"
import { stopClock, until } from "#testing/time.ts"
import { CLOCK_TICK_MS } from "#web/api/hooks/use-clock.ts"
import { DeleteThreadProvider } from "#web/threads/actions/delete-thread-provider.tsx"
import { threadEventLog, withEvent } from "#web/threads/events/thread-event-log.ts"
import { ThreadsPage } from "./threads-page.tsx"

const PAGE = (
  <DeleteThreadProvider deleteThread={() => {}}>
    <ThreadsPage page={1} />
  </DeleteThreadProvider>
)

test("a failed read says so instead of showing an empty list, and a retry brings the threads", async () => {
  const backend = await connectToLocalBackend()
  backend.controls.addFault({ path: "/api/v1/threads/paginated", drop: true, times: 1 })
  await renderApp(PAGE, { backend })
  await screen.findByText("Failed to load data")
  expect(screen.queryByText("No threads yet")).toBeNull()

  fireEvent.click(screen.getByRole("button", { name: "Try again" }))
  await screen.findByText("Pellowby renewal terms")
  expect(screen.queryByText("Failed to load data")).toBeNull()
})

test("Back from a found thread leads to the same results", async () => {
  const routes = { "/threads": PAGE, "/threads/$threadId": null }
  const { goTo, history } = await renderApp(null, { at: "/threads", routes })
  const field = () => screen.findByRole<HTMLInputElement>("searchbox")
  await screen.findByText("Pellowby renewal terms")
  fireEvent.change(await field(), { target: { value: "security" } })
  await waitFor(() => expect(screen.queryByText("Pellowby renewal terms")).toBeNull())
  await goTo("/threads/a")
  await act(async () => history.back())
  expect((await field()).value).toBe("security")
  await screen.findByText("Prep for security call")
  expect(screen.queryByText("Pellowby renewal terms")).toBeNull()
})

test("a thread shows the title that the assistant gives it while the page is open", async () => {
  const { registry, world } = await renderApp(PAGE)
  await screen.findByText("Pellowby renewal terms")
  const thread = world.threads.all.find(({ title }) => title === "Pellowby renewal terms")!
  world.threads.giveTitle(thread, "Renewal offer")
  const event = { type: "thread_titled", threadId: thread.id, title: thread.title } as const
  act(() => registry.update(threadEventLog, (log) => withEvent(log, event)))
  expect(await screen.findByText("Renewal offer")).toBeTruthy()
})

test("a page that stayed open overnight shows how old its threads are now", async () => {
  const advance = stopClock()
  await renderApp(PAGE)
  await until(() => screen.queryByText("5m ago"))
  const age = screen.getByText("5m ago")
  vi.setSystemTime(Date.now() + 15 * 3_600_000)
  await advance(CLOCK_TICK_MS)
  expect(age.textContent).toBe("15h ago")
})
