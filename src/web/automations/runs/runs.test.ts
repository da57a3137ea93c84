// @vitest-environment happy-dom
import { act, waitFor } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import { renderAppHook } from "#testing/render-app.tsx"
import { stopClock, until } from "#testing/time.ts"
import type { AutomationId } from "#web/api/automations/automation-ids.ts"
import { AUTOMATIONS_ON, backendWithAutomation } from "../automations.fixture.ts"
import { useMarkAutomationOpened } from "../client/use-mark-automation-opened.ts"
import { useAutomationLiveSync, useForwardUserEvents } from "../live/use-automation-live-sync.ts"
import { useAutomationSummaries } from "../summaries/use-automation-summaries.ts"
import { useAutomationRuns } from "./use-automation-runs.ts"
import { useMarkOpenedOnRunEnd } from "./use-mark-opened-on-run-end.ts"

const SUCCEEDED = { outcome: "succeeded", summary: "Done" } as const

/**
 * The hooks are mounted together as on a real page, so live events, runs, summaries and marking
 * act on the same registry.
 */
const usePage = (id: AutomationId, markAgain: () => void) => {
  useAutomationLiveSync(id)
  useMarkOpenedOnRunEnd(id, markAgain)
  return { ...useAutomationRuns(id), list: useAutomationSummaries(), forward: useForwardUserEvents() }
}

const showPage = async (endedRuns: number) => {
  const setup = await backendWithAutomation()
  const { addRun, automation, backend } = setup
  const { automations } = backend.world
  // These runs end before the page is rendered, so they belong to the baseline and mustn't call
  // `markAgain`.
  for (let count = 0; count < endedRuns; count++) automations.endRun(automation, addRun(), SUCCEEDED)
  const markAgain = vi.fn<() => void>()
  // With the clock stopped, time moves on only through `pass`, which keeps read times and ending
  // times under the test's control.
  const pass = stopClock()
  const page = await renderAppHook(() => usePage(automation.id, markAgain), { backend, flags: AUTOMATIONS_ON })
  // Events are handed to the page directly. `result.current` is read for each event, so the latest
  // render's `forward` gets it.
  backend.world.on("threads", (event) => page.result.current.forward([event]))
  await until(() => !page.result.current.isLoading && !page.result.current.list.isLoading)
  const limits = () =>
    backend.controls.requestsTo(`${setup.path}/runs`).map(({ query }) => new URLSearchParams(query).get("limit"))
  return { ...setup, ...page, automations, limits, markAgain, pass }
}

test("a reload covers as many runs as are shown, and older pages aren't taken for new run ends", async () => {
  const { limits, markAgain, result } = await showPage(130)
  // The first read shows 20 runs, and five more pages bring that to 120.
  for (let shown = 40; shown <= 120; shown += 20) {
    act(() => result.current.loadMore())
    await until(() => result.current.runs.length === shown)
  }
  const before = result.current.runs
  act(() => void window.dispatchEvent(new Event("focus")))
  // A reload brings new run objects, so a changed first object tells that its answer is in, though
  // the runs themselves are the same.
  await until(() => result.current.runs[0] !== before[0])
  // The first read and the five pages ask for 20 each. The reload then splits 120 into 100 and 20.
  expect(limits()).toEqual(["20", "20", "20", "20", "20", "20", "100", "20"])
  expect(result.current.runs).toHaveLength(120)

  // The cursor still works after the reload: the last 10 of the 130 runs follow without gaps or
  // repeats in the count.
  act(() => result.current.loadMore())
  await until(() => !result.current.hasMore)
  expect(result.current.runs).toHaveLength(130)
  expect(markAgain).not.toHaveBeenCalled()
})

test.each(["before", "after"])("a page that arrives %s the answer of a running reload stays", async (order) => {
  const { controls, pass, path, result } = await showPage(50)
  const [first] = result.current.runs
  const reload = () => act(() => result.current.retry())
  const loadMore = () => act(() => result.current.loadMore())
  // The slow request is the one sent first, so "before" lets the page overtake the reload and
  // "after" the reverse.
  const [slow, fast] = order === "before" ? [reload, loadMore] : [loadMore, reload]
  controls.addFault({ path: `${path}/runs`, delayMs: 1000 })
  slow()
  // The first read is one request and the slow one the second. Waiting for it fixes the order of
  // sending.
  await until(() => controls.requestsTo(`${path}/runs`).length === 2)
  fast()
  // Either the page has arrived, giving 40 runs, or the reload has, giving a new first object.
  await until(() => result.current.runs.length === 40 || result.current.runs[0] !== first)
  await pass(1000)
  await until(() => result.current.runs[0] !== first && !result.current.isLoadingMore)
  // The reload began with 20 runs shown, yet the page of 20 loaded beside it has to be kept in
  // both orders.
  expect(result.current.runs).toHaveLength(40)
})

test("a live ending shows without a read, and each end of a run is marked once", async () => {
  const { addRun, automation, automations, controls, markAgain, pass, result } = await showPage(1)
  const badge = () => result.current.list.summaries[0]!.badge
  const settle = () =>
    until(() => badge() === "queued" && !result.current.runs[0]!.endedAt && !result.current.list.isRefreshing)
  const run = await act(async () => addRun())
  await settle()
  // Counted only after the new run's own reads have settled, so that the later difference is due
  // to the ending alone.
  const readsBefore = controls.requestsTo(/automations/).length

  // One millisecond sets the ending's time apart from that of the last read.
  await pass(1)
  act(() => automations.endRun(automation, run, { outcome: "failed", failureCode: "needs_approval", summary: "" }))
  // Checked without waiting, so the values can only come from the live event and not from an
  // answer.
  expect([badge(), result.current.runs[0]!.failureCode]).toEqual(["needs_approval", "needs_approval"])
  expect(result.current.list.isRefreshing).toBe(false)
  expect(markAgain).toHaveBeenCalledTimes(1)

  // The older run isn't touched by this ending, so a new object in its place shows that a read has
  // come in.
  const live = result.current.runs[1]
  await pass(30_000)
  await until(() => result.current.runs[1] !== live && !result.current.list.isRefreshing)
  expect(controls.requestsTo(/automations/)).toHaveLength(readsBefore + 2)
  // The read reports the end already taken from the live event, which mustn't count as another
  // one.
  expect(markAgain).toHaveBeenCalledTimes(1)

  // The same run starts over, so its next end is a new one and has to be marked again.
  act(() => automations.requeueRun(run))
  await settle()
  await pass(1)
  act(() => automations.endRun(automation, run, SUCCEEDED))
  expect([badge(), markAgain.mock.calls.length]).toEqual(["on", 2])
})

// The run ends before the hooks mount, so the automation starts out unread and only opening it can
// clear that.
test("opening an automation clears its unread state", async () => {
  const { addRun, automation, backend } = await backendWithAutomation()
  backend.world.automations.endRun(automation, addRun(), SUCCEEDED)
  const { result } = await renderAppHook(
    () => ({ ...useMarkAutomationOpened(automation.id), ...useAutomationSummaries() }),
    { backend, flags: AUTOMATIONS_ON },
  )
  await waitFor(() => expect(result.current.summaries[0]?.unread).toBe(false))
})
