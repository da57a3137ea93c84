// @vitest-environment happy-dom
import { fireEvent, screen } from "@testing-library/react"
import { expect, test } from "vitest"
import { renderApp, renderPage } from "#testing/render-app.tsx"
import { OutlookApprovalGuidance } from "./outlook-approval-guidance.tsx"

// The two clicks meet different answers. The injected 500 leaves the button in place beside the
// retry text, and the next click gets the expired text, after which no button is left, because
// asking again for the same attempt can't succeed.
test("the guidance offers the request again after a failure, but not for an attempt that has expired", async () => {
  const guidance = (attemptState: string) => (
    <OutlookApprovalGuidance guidance={{ kind: "request_approval", attemptState }} layout="card" dismiss={null} />
  )
  const { controls, rerender } = await renderApp(guidance("unknown"))
  controls.addFault({ path: /approval-requested/, refuse: { status: 500 } })
  fireEvent.click(screen.getByRole("button", { name: "I sent a request to IT" }))
  await screen.findByText("We couldn't record your request. Please try again.")
  fireEvent.click(screen.getByRole("button"))
  await screen.findByText("This attempt expired — connect again to send a new request.")
  expect(screen.queryByRole("button")).toBeNull()
  // A new attemptState changes the key that OutlookApprovalGuidance sets, so the inner component
  // mounts afresh, with no outcome, and offers the button again.
  rerender(guidance("the next attempt"))
  expect(screen.getByRole("button", { name: "I sent a request to IT" })).toBeDefined()
})

// A date that can't be parsed, such as "soon", drops the whole line instead of showing a broken
// one. The query then finds null, and `?.` turns that into undefined.
test.each([
  ["2026-03-05T10:00:00Z", "Requested 5 Mar 2026"],
  ["soon", undefined],
])("a wait since %s has the date line %s", async (requestedAt, line) => {
  await renderPage(<OutlookApprovalGuidance guidance={{ kind: "waiting", requestedAt }} layout="page" dismiss={null} />)
  expect(screen.queryByText(/^Requested/)?.textContent).toBe(line)
})
