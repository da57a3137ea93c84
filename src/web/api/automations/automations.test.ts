import { expect, test } from "vitest"
import { recordConsole } from "#testing/page.ts"
import { accepts, readAs } from "../common/decoding.fixture.ts"
import { EventTypeAttribute } from "./automation-event-type.ts"
import { RerunRequest, RunListQuery } from "./automation-requests.ts"
import { AutomationRun, AutomationRunList } from "./automation-run.ts"
import { isTriggerInBounds } from "./automation-trigger.ts"

const id = "0190c1f2-7c3a-7b21-8d4e-5a6b7c8d9e0f"
const at = "2026-03-02T09:00:00.000Z"
const work = { artifacts: [], connectorsUsed: [], skillsUsed: [], replacedOrigin: false }
const run = {
  id,
  automationId: id,
  organizationId: "o",
  userId: "u",
  triggerKind: "event",
  kind: "manual",
  targetAt: at,
  startedAt: at,
  attempt: 1,
  attemptBase: 0,
  ...work,
}
const result = { outcome: "succeeded", summary: "", ...work }

const NEEDS_FAILURE = "a failure code needs a failed outcome"
const NEEDS_ID = "an intervention outcome needs an intervention identifier"

test("a failed run can have a failure code and the outcome of its intervention", () => {
  const failed = { outcome: "failed", failureCode: "stopped", interventionOutcome: "expired" }
  expect(accepts(AutomationRun, { ...run, ...failed, interventionId: id, result: { ...result, ...failed } })).toBe(true)
})

test.each([
  [{ failureCode: "stopped", outcome: "succeeded" }, NEEDS_FAILURE],
  [{ failureCode: "stopped", interventionOutcome: "skipped" }, NEEDS_FAILURE],
  [{ result: { ...result, failureCode: "stopped" } }, NEEDS_FAILURE],
  [{ interventionOutcome: "skipped" }, NEEDS_ID],
  [{ result: { ...result, interventionOutcome: "skipped" } }, NEEDS_ID],
])("a run that contradicts itself is refused (%#)", (fields, message) => {
  expect(readAs(AutomationRun, { ...run, ...fields })).toContain(`refused: ${message}`)
})

test("a failure code that is newer than the app reads as absent, and a run that can't be read is left out", () => {
  const warnings = recordConsole("warn")
  const runs = [{ ...run, outcome: "failed", failureCode: "out_of_quota" }, { ...run, outcome: "paused" }, run]
  const read = readAs(AutomationRunList, { runs }) as AutomationRunList
  expect(read.runs.map(({ failureCode, outcome }) => [outcome, failureCode])).toEqual([
    ["failed", undefined],
    [undefined, undefined],
  ])
  expect(warnings).toHaveLength(1)
})

test("a rerun needs all fields of its card or none", () => {
  expect([{}, { threadId: "t", messageId: "m" }].map((body) => accepts(RerunRequest, body))).toEqual([true, true])
  for (const body of [{ threadId: "t" }, { messageId: "m" }]) {
    expect(readAs(RerunRequest, body)).toBe("refused: a rerun names both the thread and the message, or neither")
  }
})

test("every value of an attribute has its own label, not one inherited from the object prototype", () => {
  const attribute = { name: "n", label: "l", kind: "string", valueLabels: { external: "External" } }
  expect(accepts(EventTypeAttribute, { ...attribute, values: ["external"] })).toBe(true)
  expect(readAs(EventTypeAttribute, { ...attribute, values: ["external", "constructor"] })).toBe(
    "refused: every value needs a label",
  )
})

test("a list of runs has 20 entries by default and from 1 to 100 on request, and accepts only valid cursors", () => {
  expect(readAs(RunListQuery, { cursor: "a-b_9" })).toEqual({ limit: 20, cursor: "a-b_9" })
  const refused = [{ limit: 0 }, { limit: 101 }, { cursor: "a=" }, { cursor: "a".repeat(257) }]
  expect(refused.filter((query) => accepts(RunListQuery, query))).toEqual([])
})

test.each([
  [-14, 0, false],
  [-15, 10, true],
  [-15, 11, false],
  [-10_081, 0, false],
  [0, 60, true],
  [10_080, 0, true],
  [10_081, 0, false],
])("a trigger at %i minutes that may be %i late is in bounds: %s", (offsetMinutes, lateToleranceMinutes, fits) => {
  expect(isTriggerInBounds({ offsetMinutes, lateToleranceMinutes })).toBe(fits)
})
