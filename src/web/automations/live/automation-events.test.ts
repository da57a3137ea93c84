/*
 * Checks how live events lead to refetches and to changes in the held run endings, and how those
 * endings show in a summary and its badge. The functions under test get the time as an argument,
 * so small numbers serve as clock readings and no store or timer is needed. Small builders make
 * the events, and `VIEW` is the loaded state that the refetch cases vary.
 */
import { expect, test } from "vitest"
import type { AutomationId, RunId } from "#web/api/automations/automation-ids.ts"
import type { AutomationRun } from "#web/api/automations/automation-run.ts"
import type { AutomationSummary } from "#web/api/automations/automation.ts"
import type { UserThreadEvent } from "#web/api/threads/thread-events.ts"
import { reduceAutomationEvents, runEndingUpdates, type SyncView } from "./automation-events.ts"
import {
  addRunEnding,
  applyRunEnding,
  badgeAfterEnding,
  latestEndingPerAutomation,
  type RunEndings,
} from "./run-endings.ts"

const about = (runId: string, automationId = "a") =>
  ({ type: "automation_run", automationId: automationId as AutomationId, runId: runId as RunId }) as const
const started = (runId: string, automationId?: string) => ({ ...about(runId, automationId), phase: "started" }) as const
/**
 * Each call makes a new `ending` object. That matters because a held ending is matched to its
 * event by reference, so a replay has to reuse the same event.
 */
const ended = (runId: string, failureCode = "needs_approval") =>
  ({ ...about(runId), phase: "ended", ending: { outcome: "failed", summary: "", failureCode } }) as const
const activity = (fromOrvo: boolean) =>
  ({ type: "thread_activity", threadId: "t", lastMessageAt: "", fromOrvo }) as const

const run = { id: "r" } as AutomationRun
const summary = {
  automation: { id: "a", enabled: true, trigger: {} },
  lastRun: run,
  running: true,
} as AutomationSummary
/**
 * Run "r" of automation "a" is in both lists and no read is in flight, so its ending alone calls
 * for no refetch.
 */
const VIEW: SyncView = {
  summaries: [summary],
  summariesWaiting: false,
  runPages: [{ runs: [run] }],
  runsWaiting: false,
}

test.each<[string, UserThreadEvent, Partial<SyncView>, string]>([
  ["the user writes", activity(false), {}, ""],
  ["the assistant writes", activity(true), {}, "summaries runs run"],
  ["a run starts", started("r"), {}, "summaries runs run"],
  ["a run of another automation starts", started("r", "b"), {}, "summaries"],
  ["a shown run ends", ended("r"), {}, ""],
  ["an unknown run ends", ended("other"), {}, "summaries runs"],
  ["a run ends while the summaries are read", ended("r"), { summariesWaiting: true }, "summaries"],
  ["a run ends while the runs are read", ended("r"), { runsWaiting: true }, "runs"],
])("what is read again when %s", (_name, event, view, expected) => {
  // The flags become a string of names, such as "summaries runs", and an empty string means that
  // nothing is read again.
  const { refetchRun, refetchRuns, refetchSummaries } = reduceAutomationEvents([event], 0, "a", { ...VIEW, ...view })
  expect([refetchSummaries && "summaries", refetchRuns && "runs", refetchRun && "run"].filter(Boolean).join(" ")).toBe(
    expected,
  )
})

const after = (endings: RunEndings, events: ReadonlyArray<UserThreadEvent>, now: number) =>
  runEndingUpdates(events, now).reduce((held, update) => update(held), endings)

test("a run that starts again loses its ending, and a second listener changes nothing", () => {
  const first = after(new Map(), [ended("r")], 1)
  expect(after(first, [started("r")], 2).size).toBe(0)
  // The start drops the ending received at 1, because the one that follows it in the batch is a
  // different object. Without that drop the new ending would be ignored, since the first one of a
  // run is kept.
  const retry = [started("r"), ended("r")]
  const second = after(first, retry, 2)
  expect(second.get("r")!.receivedAt).toBe(2)
  // In a replay the held ending is the very object that follows the start, so nothing is dropped
  // or added and the same map comes back.
  expect(after(second, retry, 3)).toBe(second)
})

test("only the latest 100 endings are kept", () => {
  // Adding r100 as the 101st ending pushes out r0.
  const endings = Array.from({ length: 101 }, (_, at) => ({ ...ended(`r${at}`), receivedAt: at }))
  const kept = endings.reduce<RunEndings>(addRunEnding, new Map())
  expect([kept.size, kept.has("r0")]).toEqual([100, false])
})

test("a summary shows the latest ending that came after its read, without a failure code that is unknown here", () => {
  const endings = after(after(new Map(), [ended("r")], 5), [ended("next", "novel")], 7)
  // An ending received at 7 isn't later than a read at 7, so none applies and the summary is
  // returned as it is.
  expect(applyRunEnding(summary, latestEndingPerAutomation(endings, 7))).toBe(summary)
  // With a read at 4 both endings are later, and the one received at 7 wins over the one at 5.
  const { badge, lastRun, running } = applyRunEnding(summary, latestEndingPerAutomation(endings, 4))
  expect([badge, running, lastRun!.id, lastRun!.endedAt, lastRun!.failureCode]).toEqual([
    "failed",
    false,
    "next",
    new Date(7),
    undefined,
  ])
})

// An automation that is off keeps the badge "off", whatever the outcome of the run.
test.each([
  [true, { outcome: "succeeded", summary: "" }, "on"],
  [false, { outcome: "succeeded", summary: "" }, "off"],
  [true, ended("r").ending, "needs_approval"],
] as const)("the badge of an automation that is on (%s), after a run with %j, is %s", (enabled, ending, badge) => {
  expect(badgeAfterEnding({ ...summary, automation: { ...summary.automation, enabled } }, ending)).toBe(badge)
})
