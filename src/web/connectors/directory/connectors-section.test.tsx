// @vitest-environment happy-dom
import { fireEvent, screen, within } from "@testing-library/react"
import { expect, test } from "vitest"
import type { Fault } from "#local/backend/controls.ts"
import { MARA, SUNNIVA } from "#local/backend/world.ts"
import { FOCUS_REREAD_DELAY_MS } from "#web/api/client/reactivity.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderApp, renderPage } from "#testing/render-app.tsx"
import { stopClock, until } from "#testing/time.ts"
import { SettingsSectionHostContext } from "#web/settings/section-host.ts"
import { installPopup } from "../oauth/popup.fixture.ts"
import { ConnectorRequestCard } from "./connector-request-card.tsx"
import { ConnectorsSection } from "./connectors-section.tsx"

const button = (label: string) => screen.getByLabelText<HTMLButtonElement>(label, { selector: "button" })
/**
 * Goes from the name to the article around it, so tests can click the card itself or search within
 * it. The name must occur only once on the page.
 */
const card = (name: string) => screen.getByText(name).closest("article")!
const untilShown = (text: string | RegExp) => until(() => screen.queryAllByText(text).length > 0)

/**
 * Renders the section against a local backend for one person, with the clock stopped. The fault is
 * added before the render, so that the very first requests already meet it. The result includes
 * the backend's world, which tests change to imitate events outside the page.
 */
const open = async (fault?: Fault, person = MARA) => {
  const backend = await connectToLocalBackend({ userId: person.id })
  const advance = stopClock()
  if (fault) backend.controls.addFault(fault)
  // Collects the providers whose details were requested, in order, as the host here opens nothing.
  const opened: Array<string> = []
  const host = { scrollToTop: () => {}, openConnectorDetail: (provider: string) => void opened.push(provider) }
  const section = (
    <SettingsSectionHostContext value={host}>
      <ConnectorsSection />
    </SettingsSectionHostContext>
  )
  return { advance, opened, ...(await renderApp(section, { backend })) }
}

test("connected cards are checked first, and then show what the check found", async () => {
  // The reconcile request hangs on this promise until release is called, which keeps the cards in
  // their checking state for as long as the test needs.
  const { promise: held, resolve: release } = Promise.withResolvers<void>()
  const { opened, world } = await open({ method: "POST", path: /reconcile/, until: held })
  // Changed while the check is held, so the page can learn of both only from its answer.
  world.connectors.connectionOf(MARA, "gmail")!.health = "revoked"
  world.connectors.connectionOf(MARA, "hubspot")!.health = "unreachable"
  await untilShown("Checking…")
  // During a check the card is not clickable and offers no capability action, so the click must
  // leave the list empty.
  fireEvent.click(card("HubSpot"))
  expect([opened, screen.queryByText("Enable editing")]).toEqual([[], null])

  release()
  await untilShown("Enable editing")
  // The two badges are neighbours in the markup, and textContent joins their texts without a
  // space.
  expect(card("HubSpot").textContent).toContain("ConnectedCouldn’t verify")
  expect(button("Reconnect Gmail").disabled).toBe(false)
  // Three ways lead to the details: a click on a card that opens as a whole, the gear, and the
  // setup button of a credential gate. The gear must add its provider once, although its click
  // bubbles through the card.
  fireEvent.click(card("HubSpot"))
  fireEvent.click(button("Google Calendar settings"))
  fireEvent.click(within(card("Highspot")).getByText("Set up"))
  expect(opened).toEqual(["hubspot", "google-calendar", "highspot"])
})

// Google has its own path for starting and its own error text, hence a row for each kind of start.
test.each([
  ["Linear", /initiate/, "Unable to start the connection. Please try again."],
  ["Google Calendar", /google\/oauth\/initiate/, "Unable to start Google sign-in. Please try again."],
])("%s reports a start that failed, and is busy until the user is back", async (name, path, text) => {
  // Installed before the render and the click, so that no real window is asked for.
  installPopup()
  await open({ method: "POST", path, refuse: { status: 500 } }, SUNNIVA)
  await untilShown(name)
  fireEvent.click(button(`Connect ${name}`))
  await untilShown(`Couldn't connect ${name}`)
  await untilShown(text)
  // The failure alone does not free the button. The focus event, which stands for the user's
  // return to the window, does.
  expect(button(`Connect ${name}`).disabled).toBe(true)
  fireEvent.focus(window)
  expect(button(`Connect ${name}`).disabled).toBe(false)
})

test("an approval is seen on the return to the window, and its card keeps the focus", async () => {
  const { advance, world } = await open()
  await untilShown(/^Access requested/)
  const teams = card("Microsoft Teams")
  // Puts the focus on a button of the gate, the part that the approval will remove.
  within(teams).getByText("I'm not an admin").focus()
  // Recorded in the backend only. The page notices after the window regains focus and the reread
  // delay has passed.
  world.connectors.recordApproval(MARA.organizationId, "teams", "reported")
  fireEvent.focus(window)
  await advance(FOCUS_REREAD_DELAY_MS)
  await untilShown("Approved by an admin")
  // The focused button no longer exists, and without the card's handling the focus would have
  // fallen back to the body.
  expect(document.activeElement).toBe(teams)
})

test("statuses that can't be read leave the cards inert and claim no approval, until a retry", async () => {
  const backend = await connectToLocalBackend()
  // The pattern covers both the status and the reconcile requests, and the high count refuses
  // repeated attempts as well.
  backend.controls.addFault({ path: /data-sources\/(status|.*reconcile)/, times: 100, refuse: { status: 500 } })
  await renderApp(<ConnectorsSection />, { backend })
  await untilShown("Some connectors couldn't load.")
  // The gear is shown but disabled. The admin heading is absent because, without a status, it is
  // unknown whether an approval is needed.
  expect([button("Linear connection options").disabled, screen.queryByText("Needs admin setup")]).toEqual([true, null])

  backend.controls.clearFaults()
  fireEvent.click(screen.getByText("Try again"))
  await untilShown("Needs admin setup")
  // The retry must also take the error away, not just fill in the cards.
  expect(screen.queryByRole("alert")).toBeNull()
})

test("without the catalogue the calendar and Slack remain", async () => {
  await open({ path: /catalog/, times: 100, refuse: { status: 500 } })
  await untilShown("Some connectors couldn't load.")
  // Compares the full list of articles, so an additional card or another order would fail too.
  expect(screen.getAllByRole("article")).toEqual([card("Google Calendar"), card("Slack")])
})

test("placeholders appear after a second of loading", async () => {
  const { promise: held, resolve: release } = Promise.withResolvers<void>()
  const { advance } = await open({ path: /catalog/, times: 100, until: held })
  // One millisecond short of the second, nothing may show yet; the next step completes the 1000. A
  // fast load therefore never flashes placeholders.
  await advance(999)
  expect(screen.queryByTestId("connector-cards-skeleton")).toBeNull()
  await advance(1)
  expect(screen.getByTestId("connector-cards-skeleton").childElementCount).toBeGreaterThan(0)
  release()
  await untilShown("Linear")
  // The held request is let go, and the placeholders must make way for the real cards.
  expect(screen.queryByTestId("connector-cards-skeleton")).toBeNull()
})

test("a search filters after a pause, and the admin heading follows what is kept", async () => {
  const { advance } = await open()
  await untilShown(/^One step first/)
  const type = (value: string) => fireEvent.change(screen.getByLabelText("Search connectors"), { target: { value } })
  type("highspot")
  await advance(300)
  // Highspot is gated by a credential and not by an approval: the introductory sentence goes, and
  // the admin heading stands as an H3 of its own.
  expect([screen.queryByText(/^One step first/), screen.getByText("Needs admin setup").tagName]).toEqual([null, "H3"])
  type("qqq")
  // The filter waits for 300 ms without typing: at 299 the old result still stands, and one more
  // millisecond applies the new query.
  await advance(299)
  expect(screen.queryByText("No connectors found")).toBeNull()
  await advance(1)
  await untilShown("No connectors match “qqq”. Try a different search.")
})

test("a request is tracked once, trimmed and in lower case, and the card starts over", async () => {
  const [events, advance] = [recordAnalytics(), stopClock()]
  await renderPage(<ConnectorRequestCard />)
  fireEvent.click(screen.getByText("Request"))
  const field = screen.getByPlaceholderText<HTMLInputElement>("Add your tool")
  // Spaces alone send nothing, the first "  Notion  " sends "notion", and the second is dropped
  // because the form is already submitted.
  for (const value of ["  ", "  Notion  ", "  Notion  "]) {
    fireEvent.change(field, { target: { value } })
    fireEvent.submit(field.form!)
  }
  expect(events).toEqual([["settings.connector.requested", { toolName: "notion" }]])
  await untilShown("Submitted")
  // Matches CONNECTOR_REQUEST_RESET_MS. The form has then closed itself, and opening it again
  // mounts a new one with an empty field.
  await advance(2000)
  fireEvent.click(screen.getByText("Request"))
  expect(screen.getByPlaceholderText<HTMLInputElement>("Add your tool").value).toBe("")
})

test("Escape closes the request's field before the dialog around it", async () => {
  await renderPage(<ConnectorRequestCard />)
  fireEvent.click(screen.getByText("Request"))
  /** Whether the key is left to the dialog. */
  const escape = (repeat = false) => fireEvent.keyDown(document.activeElement!, { key: "Escape", repeat })
  // fireEvent returns false when a handler prevented the default, so false means that the card
  // used the key.
  expect(escape()).toBe(false)
  expect(screen.queryByPlaceholderText("Add your tool")).toBeNull()
  // A key held down keeps repeating after the form has closed. Those repeats are still swallowed,
  // so one long press cannot close the dialog as well; a fresh press gets through.
  expect([escape(true), escape()]).toEqual([false, true])
})
