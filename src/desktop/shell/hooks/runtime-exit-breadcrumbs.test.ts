import { expect, test, vi } from "vitest"
import { makeRuntimeExitBreadcrumbs } from "./runtime-exit-breadcrumbs.ts"

const EPISODE = { clean: false, signal: "", uptimeMs: 0, recoveredBy: "app" } as const

test("reports three exits in ten minutes and counts the rest", () => {
  const seen: Array<unknown> = []
  let time = 0
  const { record } = makeRuntimeExitBreadcrumbs({
    onBreadcrumb: () => seen.push("relayed"),
    onSuppressed: (count) => seen.push(count),
    monotonicNowMs: () => time,
  })
  for (time of [0, 1, 2, 3, 599_999, 600_000, 600_000]) record(EPISODE)
  expect(seen).toEqual(["relayed", "relayed", "relayed", 1, 2, "relayed", 3])
})

test.each([
  ["", 59_999, "none", "under_1m"],
  ["SIGKILL", 60_000, "SIGKILL", "1m_to_10m"],
  ["SIGUSR2", 600_000, "SIGUSR2", "10m_to_1h"],
  ["sigkill", 3_600_000, "other", "1h_to_6h"],
  ["SIG-X", 21_600_000, "other", "6h_to_24h"],
  ["SIG", 86_400_000, "other", "24h_plus"],
])("the signal %j after %i ms is reported as %s, %s", (raw, uptimeMs, signal, uptime) => {
  const onBreadcrumb = vi.fn<() => void>()
  makeRuntimeExitBreadcrumbs({ onBreadcrumb, onSuppressed: () => {} }).record({ ...EPISODE, signal: raw, uptimeMs })
  expect(onBreadcrumb).toHaveBeenCalledWith({ clean: false, recoveredBy: "app", signal, uptime })
})
