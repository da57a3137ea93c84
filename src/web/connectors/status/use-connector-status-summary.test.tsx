// @vitest-environment happy-dom
import { expect, test } from "vitest"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderApp } from "#testing/render-app.tsx"
import { stopClock, until } from "#testing/time.ts"
import { connectorStatusFreshnessAtom } from "../cards/use-connector-status-refresh.ts"
import { useConnectorStatusSummary } from "./use-connector-status-summary.ts"

const Summary = () => {
  const summary = useConnectorStatusSummary()
  return summary.status === "ready" && (summary.unavailable ? "unavailable" : "ready")
}

test("a summary refreshes the statuses unless a refresh has succeeded in the last 30 s", async () => {
  const backend = await connectToLocalBackend()
  const advance = stopClock()
  backend.controls.addFault({ path: /catalog/, times: 100, refuse: { status: 500 } })
  const { container, registry, rerender } = await renderApp(<Summary />, { backend })
  const stamp = () => registry.get(connectorStatusFreshnessAtom).reads
  const catalogReads = () => backend.controls.requestsTo(/catalog/).filter(({ method }) => method === "GET").length
  const reopen = async (afterMs: number) => {
    rerender(null)
    await advance(afterMs)
    rerender(<Summary />)
    await until(() => container.textContent === "ready")
  }
  await until(() => container.textContent === "unavailable")
  expect(stamp()).toBe(Number.NEGATIVE_INFINITY)

  backend.controls.clearFaults()
  await reopen(1000)
  await until(() => stamp() === Date.now())
  const reads = catalogReads()
  await reopen(29_999)
  await reopen(1)
  await until(() => stamp() === Date.now())
  expect(catalogReads()).toBe(reads + 1)
})
