// @vitest-environment happy-dom
import { fireEvent, screen } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import { renderPage } from "#testing/render-app.tsx"
import { stopClock } from "#testing/time.ts"
import { button } from "../cards.fixture.ts"
import type { ConnectRowState } from "./connect-row.tsx"
import { ConnectRowsList } from "./connect-rows-list.tsx"

/**
 * States passed to `show` and `change` are matched to these by place, so the second state belongs
 * to Linear.
 */
const PROVIDERS = ["gmail", "linear", "notion"]

/**
 * Renders the list beside an input that lies outside it, which gives a test somewhere else to put
 * the focus. `change` rerenders with the same handlers, so their calls add up over the whole test.
 */
const show = async (...first: ReadonlyArray<ConnectRowState>) => {
  const handlers = { onConnect: vi.fn<() => void>(), onClose: vi.fn<() => void>(), onConnectEnd: vi.fn<() => void>() }
  const view = (states: typeof first) => (
    <>
      <ConnectRowsList
        title="Tools"
        rows={states.map((state, place) => ({ provider: PROVIDERS[place]!, reason: "Why", state }))}
        {...handlers}
      />
      <input />
    </>
  )
  const { rerender } = await renderPage(view(first))
  return { ...handlers, change: (...states: typeof first) => rerender(view(states)) }
}

const announcement = () => document.querySelector("output")!.textContent

// After Linear, the search order is Notion, then Gmail. After Notion, the last row, it wraps
// around to Gmail, which is still pending.
test("A new connection is announced, and the focus goes to the next row that needs it, wrapping around", async () => {
  const { change } = await show("pending", "pending", "needs_reauth")
  change("pending", "connected", "needs_reauth")
  expect([announcement(), document.activeElement]).toEqual(["Linear connected", button("Reconnect Notion")])
  change("pending", "connected", "connected")
  expect([announcement(), document.activeElement]).toEqual(["Notion connected", button("Connect Gmail")])
})

// Gmail is connected at first sight, so the output starts empty. Linear's later connection is
// announced, but the focus stays in the textbox because that is outside the list.
test("A row that was connected from the start isn't announced, and the focus isn't taken from elsewhere", async () => {
  const { change } = await show("connected", "pending", "pending")
  expect(announcement()).toBe("")
  screen.getByRole("textbox").focus()
  change("connected", "connected", "pending")
  expect([announcement(), document.activeElement]).toEqual(["Linear connected", screen.getByRole("textbox")])
})

test("A row that is left connecting goes back to its earlier state after two minutes, each time", async () => {
  const { change, onConnectEnd } = await show("needs_reauth")
  // The clock is stopped before the row starts connecting, so that its timer runs on the
  // controlled clock.
  const advance = stopClock()
  change("connecting")
  await advance(119_999)
  expect(button("Connecting… Gmail").disabled).toBe(true)
  await advance(1)
  // The parent still says "connecting" here. The press only clears the row's own time-out, which
  // starts a second full wait of 120,000 ms.
  fireEvent.click(button("Reconnect Gmail"))
  await advance(119_999)
  expect(button("Connecting… Gmail").disabled).toBe(true)
  change("connected")
  // By now the second timer would have fired, had connecting not cancelled it. The calls therefore
  // show one end for each wait and no late `timed_out`.
  await advance(120_000)
  expect(onConnectEnd.mock.calls).toEqual([
    ["gmail", "timed_out"],
    ["gmail", "connected"],
  ])
})

// The handler does nothing here, so the list stays mounted and the second press reaches the same
// Close button.
test("Close is passed on once", async () => {
  const { onClose } = await show("pending")
  fireEvent.click(button("Close"))
  fireEvent.click(button("Close"))
  expect(onClose).toHaveBeenCalledOnce()
})
