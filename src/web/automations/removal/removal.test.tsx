// @vitest-environment happy-dom
import { act, fireEvent, screen } from "@testing-library/react"
import { Effect } from "effect"
import { expect, test, vi } from "vitest"
import { FixedFlags } from "#testing/flags.tsx"
import { renderApp } from "#testing/render-app.tsx"
import { stopClock, until } from "#testing/time.ts"
import { runBeforeSignOut } from "#web/account/before-sign-out.ts"
import { getAuthAdapter } from "#web/base/auth/get-auth-adapter.ts"
import { AUTOMATIONS_ON, backendWithAutomation } from "../automations.fixture.ts"
import { useAutomationSummaries } from "../summaries/use-automation-summaries.ts"
import { useDeferredAutomationDeletes } from "./use-deferred-automation-deletes.tsx"
import { useDeleteAutomation, useLeaveDeletedAutomation } from "./use-delete-automation.ts"

/**
 * Shows the state of a deletion as the text of a button. `existing` still has an automation that
 * is being deleted while `summaries` leaves it out, which gives "Hidden". Once the automation is
 * gone from both, there is no button at all.
 */
const Page = ({ id }: { readonly id: string }) => {
  useDeferredAutomationDeletes()
  useLeaveDeletedAutomation(id)
  const { existing, summaries } = useAutomationSummaries()
  const deleteAutomation = useDeleteAutomation()
  return existing.map((summary) => (
    <button key={id} type="button" onClick={() => void deleteAutomation(summary)}>
      {summaries.length > 0 ? "Listed" : "Hidden"}
    </button>
  ))
}

/**
 * The clock is stopped only after the list has loaded, and from then on a test moves time with
 * `pass`.
 */
const showPage = async (options: { readonly enabled?: boolean } = {}) => {
  const { automation, backend, path } = await backendWithAutomation(options)
  const view = (flags = AUTOMATIONS_ON) => (
    <FixedFlags values={flags}>
      <Page id={automation.id} />
    </FixedFlags>
  )
  const app = await renderApp(view(), { backend, at: `/automations/${automation.id}` })
  await screen.findByText("Listed")
  return {
    ...app,
    automation,
    path,
    view,
    pass: stopClock(),
    exists: () => app.world.automations.all.includes(automation),
    // Cuts the automation's own path off each request, so switching off reads as "/disable". The
    // DELETE goes to that path itself, which leaves an empty string, and so its method is listed
    // instead.
    writes: () =>
      app.controls.requestsTo(new RegExp(path)).map((request) => request.path.slice(path.length) || request.method),
  }
}

const shown = (text: string) => until(() => screen.queryByText(text))

/**
 * Returns once the toast is up, so what follows starts within the time for undo.
 */
const deleteIt = async () => {
  fireEvent.click(screen.getByText("Listed"))
  await shown("Deleted Brief me")
}

test("a deletion hides the automation and leaves its page at once, and is sent once, after five seconds", async () => {
  const { address, exists, pass, writes } = await showPage()
  fireEvent.click(screen.getByText("Listed"))
  // A second click during the deletion must not queue another, which the single DELETE at the end
  // confirms.
  fireEvent.click(screen.getByText("Hidden"))
  await shown("Deleted Brief me")
  expect(address()).toBe("/automations")
  // One millisecond short of the 5000 for undo, only the switch-off has been sent. The next
  // millisecond brings the DELETE.
  await pass(4999)
  expect(writes()).toEqual(["/disable"])
  await pass(1)
  await until(() => !screen.queryByText("Hidden"))
  expect([exists(), writes()]).toEqual([false, ["/disable", "DELETE"]])
})

// Undo sends "/enable" only for an automation that was on before. One that was off stays off.
test.each([
  [true, ["/disable", "/enable"]],
  [false, ["/disable"]],
])("undo brings an automation back as it was (enabled: %s)", async (enabled, expected) => {
  const { automation, pass, writes } = await showPage({ enabled })
  await deleteIt()
  fireEvent.click(screen.getByText("Undo"))
  await shown("Listed")
  // Lets the whole time for undo go by, to show that no DELETE follows.
  await pass(5000)
  await until(() => automation.enabled === enabled)
  expect(writes()).toEqual(expected)
})

// The first value is added to the automation's path, so the empty one makes the DELETE fail. By
// then the automation has been switched off and it stays off, whereas a refused "/disable" leaves
// it on.
test.each([
  ["/disable", true],
  ["", false],
])("when the request to %j fails, the automation is listed again with a toast", async (step, enabled) => {
  const { automation, controls, pass, path } = await showPage()
  controls.addFault({ path: path + step, refuse: { status: 503, body: { _tag: "AutomationsUnavailable" } } })
  fireEvent.click(screen.getByText("Listed"))
  await until(() => screen.queryByText(/^(Deleted|Couldn't delete) Brief me$/))
  // Only the DELETE waits for the time for undo. A refused switch-off shows its toast without it.
  if (!enabled) await pass(5000)
  await shown("Couldn't delete Brief me")
  expect(screen.getByText("Listed")).toBeDefined()
  expect(automation.enabled).toBe(enabled)
})

test("a deletion goes on when only the answer to switching the automation off was lost", async () => {
  const { automation, controls, exists, pass, path, world, writes } = await showPage()
  // The request is held and its answer then dropped. The change made in between puts the backend
  // in the state it would have if the request had been carried out.
  const loseAnswer = controls.hold({ path: `${path}/disable`, drop: true })
  fireEvent.click(screen.getByText("Listed"))
  await until(() => writes().includes("/disable"))
  world.automations.change(automation, { enabled: false })
  loseAnswer()
  await shown("Deleted Brief me")
  await pass(5000)
  await until(() => !exists())
  expect(writes()).toEqual(["/disable", "DELETE"])
})

test("an automation that another window has deleted leaves the list without an error", async () => {
  const { automation, world } = await showPage()
  // Removed on the backend alone, so the page still lists it when the button is clicked.
  world.automations.remove(automation)
  fireEvent.click(screen.getByText("Listed"))
  await until(() => !screen.queryByText("Hidden"))
  expect([screen.queryByText("Listed"), screen.queryByText(/^Couldn't delete/)]).toEqual([null, null])
})

test("a closing page sends the deletion with the token that was taken when it was queued", async () => {
  const { exists } = await showPage()
  await deleteIt()
  // From here on, asking for a token would never finish. The deletion can reach the backend only
  // with one that was fetched before.
  const noToken = vi.spyOn(getAuthAdapter(), "getAccessToken").mockReturnValue(Effect.never)
  act(() => void window.dispatchEvent(new Event("pagehide")))
  await until(() => !exists())
  expect(noToken).not.toHaveBeenCalled()
})

test("a sign-out waits for the deletion", async () => {
  const { exists, registry } = await showPage()
  await deleteIt()
  // No time is passed here, so the work before sign-out has to send the DELETE itself and wait for
  // it.
  await act(() => Effect.runPromise(runBeforeSignOut((atom) => registry.get(atom))))
  expect(exists()).toBe(false)
})

test("a deletion that waits when the flag turns off is forgotten", async () => {
  const { pass, rerender, view, writes } = await showPage()
  await deleteIt()
  // With the flag off, the end of the time for undo must not send anything. After the flag
  // returns, the automation is listed again, and the only write is still the switch-off.
  rerender(view({ enable_automations: false }))
  await pass(5000)
  rerender(view())
  await shown("Listed")
  expect(writes()).toEqual(["/disable"])
})
