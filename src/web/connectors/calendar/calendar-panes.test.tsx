// @vitest-environment happy-dom
import { act, fireEvent, screen } from "@testing-library/react"
import { expect, test } from "vitest"
import { decideConsent } from "#local/backend/calendar/consent.fixture.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderApp } from "#testing/render-app.tsx"
import { until } from "#testing/time.ts"
import { installPopup } from "../oauth/popup.fixture.ts"
import { GoogleCalendarPane } from "./google/google-calendar-pane.tsx"
import { completeGoogleFlow, isGoogleFlowPopup } from "./google/google-flow.ts"
import { OutlookCalendarPane } from "./outlook/outlook-calendar-pane.tsx"
import { MICROSOFT_STATUS_DEFAULT } from "./use-calendar-connection-status.ts"

/**
 * Labels come in document order, so `toEqual` on them checks which buttons there are, their order
 * and that there are no others.
 */
const labels = () => screen.queryAllByRole("button").map(({ textContent }) => textContent)

test("Google Calendar is connecting from each click until that exchange has ended", async () => {
  const popup = installPopup()
  const { backend, registry } = await renderApp(<GoogleCalendarPane />)
  // The second round starts while the outcome of the first exchange is still in the shared atom.
  // It fails if the pane takes that old outcome for the end of the new attempt.
  for (const _ of ["first", "second"]) {
    // Emptied so that the wait after the click sees this round's navigation and not the address
    // left by the last one.
    popup.location.href = ""
    await until(() => screen.queryByText<HTMLButtonElement>("Reconnect")?.disabled === false)
    fireEvent.click(screen.getByText("Reconnect"))
    await until(() => popup.location.href)
    expect(labels()).toEqual(["Connecting…", "Disconnect"])
    const returned = await decideConsent(backend.origin, popup.location.href, "approve")
    // Plays the part of the starting tab receiving the popup's relay. `isRelayed` also clears the
    // stored return path; without that, the path would remain beside an already discarded state,
    // and the last assertion would find `true`.
    act(() => void completeGoogleFlow(registry, returned, { isRelayed: true }))
  }
  await screen.findByText("Reconnect")
  expect(isGoogleFlowPopup()).toBe(false)
})

test("a status that can't be read offers only a retry", async () => {
  const backend = await connectToLocalBackend()
  // The test never lifts this fault itself, so "Connected" after the retry depends on the fault
  // being spent by then.
  backend.controls.addFault({ method: "GET", path: /google\/oauth\/status/, refuse: { status: 500 } })
  await renderApp(<GoogleCalendarPane />, { backend })
  await screen.findByText("Couldn't load your Google Calendar connection.")
  expect(labels()).toEqual(["Retry"])
  fireEvent.click(screen.getByText("Retry"))
  await screen.findByText("Connected")
})

// Each row holds only what differs from the default status. In the first, 23:30 UTC is already 4
// March in zones an hour or more east, so the expected "3 Mar" also pins down the zone in which
// the date is shown.
test.each([
  [{ approval: { state: "requested", requestedAt: "2025-03-03T23:30:00Z" } }, "Requested 3 Mar 2025", ["Try again"]],
  [{ approval: { state: "declined" } }, "Your organization blocks this — talk to your IT team.", ["Try again"]],
  [{ connected: true, needsReauth: true }, "Reconnect needed", ["Reconnect", "Disconnect"]],
  [{ connected: true }, /^Disconnecting stops Orvo/, ["Disconnect"]],
])("Outlook Calendar with %j shows %s", async (status, text, buttons) => {
  const backend = await connectToLocalBackend()
  // Merged on its own because the spread below is shallow: a row's `approval` would otherwise
  // replace the default one whole and lose its other fields. For a row without the key, the spread
  // gets `false` and adds nothing.
  const approval = { ...MICROSOFT_STATUS_DEFAULT.approval, ...("approval" in status && status.approval) }
  const body = { ...MICROSOFT_STATUS_DEFAULT, ...status, approval }
  backend.controls.addFault({ method: "GET", path: /microsoft\/oauth\/status/, refuse: { status: 200, body } })
  await renderApp(<OutlookCalendarPane />, { backend })
  await screen.findByText(text)
  expect(labels()).toEqual(buttons)
})
