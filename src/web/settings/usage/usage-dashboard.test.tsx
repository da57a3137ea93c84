// @vitest-environment happy-dom
import { fireEvent, screen, within } from "@testing-library/react"
import { expect, test } from "vitest"
import type { Fault } from "#local/backend/controls.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderApp } from "#testing/render-app.tsx"
import { UsageDashboard } from "./usage-dashboard.tsx"

const totals = { tokenCount: 12_345, cost: 12.34567, requestCount: 2 }
const REPORT = {
  periodStart: "",
  periodEnd: "",
  totalTokens: 24_690,
  totalCost: 0.1,
  totalRequests: 4,
  byModel: {},
  byOperation: {},
  byDate: { a: { date: "2026-03-02", ...totals }, b: { date: "2026-03-01", ...totals } },
}

const showDashboard = async (refuse: NonNullable<Fault["refuse"]>) => {
  const backend = await connectToLocalBackend()
  backend.controls.addFault({ path: "/api/v1/usage", refuse })
  return renderApp(<UsageDashboard />, { backend })
}

test("a report without breakdowns shows its totals and its days in order, for the last 30 days", async () => {
  const { controls } = await showDashboard({ status: 200, body: REPORT })
  const days = within(await screen.findByRole("table", { name: "Daily Breakdown" }))
  expect(days.getAllByRole("cell").map((cell) => cell.textContent)).toEqual(
    ["2026-03-01", "2026-03-02"].flatMap((date) => [date, "12,345", "$12.3457", "2"]),
  )
  expect(screen.getAllByRole("definition").map((value) => value.textContent)).toEqual(["24,690", "$0.1000", "4"])
  expect(screen.getByText("No usage data for this period.")).toBeDefined()
  const period = new URLSearchParams(controls.requestsTo("/api/v1/usage")[0]!.query)
  expect((Date.parse(period.get("end")!) - Date.parse(period.get("start")!)) / 86_400_000).toBeCloseTo(30, 0)
})

test("operations keep the report's order, also those that the app doesn't know", async () => {
  const byOperation = { title_generation: totals, mind_reading: totals, chat: totals }
  await showDashboard({ status: 200, body: { ...REPORT, byOperation } })
  const table = within(await screen.findByRole("table", { name: "By Operation" }))
  const names = table.getAllByRole("row").map((row) => row.firstElementChild?.textContent)
  expect(names).toEqual(["Operation", "title_generation", "mind_reading", "chat"])
})

test("a failed export says so until the next one starts", async () => {
  const { controls } = await showDashboard({ status: 200, body: REPORT })
  controls.addFault({ path: "/api/v1/usage/export", drop: true, times: 2 })
  fireEvent.click(await screen.findByRole("button", { name: "Export CSV" }))
  expect((await screen.findByRole("alert")).textContent).toBe("Failed to export usage data. Please try again.")
  fireEvent.click(screen.getByRole("button", { name: "Export CSV" }))
  expect(screen.queryByRole("alert")).toBeNull()
  expect(screen.getByRole("button", { name: "Exporting…" })).toHaveProperty("disabled", true)
  await screen.findByRole("alert")
})

test("a failed read is not shown as an empty report", async () => {
  await showDashboard({ status: 500, body: { _tag: "UsageQueryFailed", message: "Down." } })
  expect((await screen.findByRole("alert")).textContent).toBe("Failed to load usage data. Please try again.")
})
