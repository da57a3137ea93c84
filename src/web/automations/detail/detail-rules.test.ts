/*
 * Checks two rules on plain data, without rendering: when Run now is blocked, and when the tools
 * used must be read again. Times are small numbers of milliseconds, which makes the order of runs
 * easy to see. The second test carries the coverage from step to step, so its steps depend on
 * their order.
 */
import { expect, test } from "vitest"
import type { AutomationRun } from "#web/api/automations/automation-run.ts"
import type { AutomationSummary } from "#web/api/automations/automation.ts"
import { aSummary } from "../automations.fixture.ts"
import { isRunNowBlocked, type RunStart } from "./run-start.ts"
import { type LastEndedRun, lastEndedRunOf, nextToolsUsedCoverage } from "./tools-used-coverage.ts"

/**
 * Fills in just a few fields, hence the cast. Without an end, endedAt is left out altogether,
 * which marks the run as unfinished: run("b", 3) started at 3 and still goes on.
 */
const run = (id: string, started: number, ended?: number, attempt = 1) =>
  ({ id, attempt, startedAt: new Date(started), ...(ended && { endedAt: new Date(ended) }) }) as AutomationRun

/**
 * Started at 10 and not ended, so a summary's run from 1 is older than it and one from 20 is
 * newer.
 */
const OPENED: RunStart = { phase: "opened", run: run("mine", 10) }

test.each<[string, Partial<AutomationSummary>, RunStart | null, boolean]>([
  ["nothing runs", { lastRun: run("old", 1, 2) }, null, false],
  ["a run is requested", {}, { phase: "requested" }, true],
  ["the summary doesn't show the started run yet", { lastRun: run("old", 1, 2) }, OPENED, true],
  ["the started run has ended", { lastRun: run("mine", 10, 11) }, OPENED, false],
  ["a later run has ended", { lastRun: run("later", 20, 21) }, OPENED, false],
  ["the run was answered as ended", {}, { phase: "opened", run: run("mine", 10, 10) }, false],
  ["a paused automation's run hasn't ended", { badge: "off", lastRun: run("other", 1) }, null, true],
  ["the badge is queued", { badge: "queued" }, null, true],
  ["it is running", { running: true }, null, true],
])("Run now when %s", (_case, fields, start, isBlocked) =>
  expect(isRunNowBlocked(aSummary(fields), start)).toBe(isBlocked),
)

test("the tools used are read again once for each end, whether a live event or a read tells of it", () => {
  const [first, running] = [run("a", 1, 2), run("b", 3)]
  // Here shown may include live events, while read is the server's answer. In the third step b has
  // ended in shown only, so its attempt is unknown and the new end causes a read. The fourth step
  // fills in attempt 1 for it without another read, and the fifth brings attempt 2 of the same
  // run, which counts as a new end.
  const steps = [
    { shown: first, read: first, reread: false },
    { shown: running, read: running, reread: false },
    { shown: run("b", 3, 5), read: running, reread: true },
    { shown: run("b", 3, 4), read: run("b", 3, 4), reread: false },
    { shown: run("b", 3, 9, 2), read: run("b", 3, 9, 2), reread: true },
    { shown: run("c", 10, 11), read: run("c", 10, 11), reread: true },
  ]
  // Undefined at the start, so the end in the first step is taken as covered already and causes no
  // read.
  let covered: LastEndedRun | undefined
  const rereads = steps.map(({ read, shown }) => {
    const summary = aSummary({ lastRun: shown })
    const next = nextToolsUsedCoverage(
      covered,
      lastEndedRunOf([summary], [aSummary({ lastRun: read })], summary.automation.id),
    )
    covered = next.covered
    return next.reread
  })
  expect(rereads).toEqual(steps.map(({ reread }) => reread))
})
