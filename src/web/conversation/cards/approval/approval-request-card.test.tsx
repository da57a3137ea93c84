// @vitest-environment happy-dom
import { act, fireEvent, screen } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import { recordAnalytics } from "#testing/analytics.ts"
import { renderPage } from "#testing/render-app.tsx"
import { approvalRequest, button, buttonLabels } from "../cards.fixture.ts"
import { ApprovalRequestCard, type ApprovalRequestCardProps } from "./approval-request-card.tsx"

const show = async (props: Partial<ApprovalRequestCardProps>) => {
  const view = (next = {}) => <ApprovalRequestCard action={approvalRequest()} messageId="m" {...props} {...next} />
  const page = await renderPage(view())
  return (next: Partial<ApprovalRequestCardProps>) => page.rerender(view(next))
}

test("A decision waits for the turn, locks the buttons, and its outcome takes the focus", async () => {
  const events = recordAnalytics()
  const answer = Promise.withResolvers<void>()
  const onDecide = vi.fn<() => Promise<void>>(() => answer.promise)
  const change = await show({ onDecide, waitingForTurn: true })
  screen.getByText("Waiting for Orvo to finish…")
  expect(button("Allow once").disabled).toBe(true)

  change({ waitingForTurn: false })
  fireEvent.click(button("Allow once"))
  fireEvent.click(button("Skip"))
  expect([onDecide.mock.calls, button("Allow once").getAttribute("aria-busy")]).toEqual([[["allow_once"]], "true"])

  change({ outcome: { kind: "stale" } })
  await act(async () => answer.resolve())
  expect([buttonLabels(), document.activeElement]).toEqual([["Request"], screen.getByText(/no longer pending/)])
  expect(events).toEqual([["connector.approval.prompted", { messageId: "m", connector: "HubSpot", action: "" }]])
})

test("A refused decision gives the buttons back, and an outcome from elsewhere leaves the focus alone", async () => {
  const change = await show({ onDecide: () => Promise.reject(new Error("Refused")) })
  await act(async () => fireEvent.click(button("Always allow")))
  expect(button("Always allow").disabled).toBe(false)
  change({ action: approvalRequest({ status: "dismissed" }) })
  expect(document.activeElement).toBe(document.body)
})

test("The request's arguments open and close", async () => {
  await show({})
  fireEvent.click(button("Request"))
  fireEvent.click(screen.getByText(/"deal": "Ostrel Health"/))
  expect(button("Request").getAttribute("aria-expanded")).toBe("false")
})

test("A change of Orvo's own can be saved only when it can be shown", async () => {
  const events = recordAnalytics()
  const native = approvalRequest({ kind: "native", nativeName: "create_skill" })
  const change = await show({ action: native })
  screen.getByText("This change can't be shown, so it can't be confirmed.")
  expect(buttonLabels()).toEqual(["Don't save"])

  const fields = [{ label: "Name", value: "re\u202ecap" }]
  change({ action: { ...native, preview: { title: "New skill", fields } } })
  expect(screen.getByRole("region", { name: "New skill" }).textContent).toBe(String.raw`New skillNamere\u202ecap`)
  expect(buttonLabels()).toEqual(["Save", "Don't save"])
  expect(events).toEqual([["skill.write.confirmation_prompted", { messageId: "m", tool: "create_skill" }]])
})
