// @vitest-environment happy-dom
import { fireEvent, screen } from "@testing-library/react"
import { afterEach, expect, test } from "vitest"
import { MARA } from "#local/backend/world.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderApp } from "#testing/render-app.tsx"
import { stopClock, until } from "#testing/time.ts"
import { refusal } from "../team.fixture.ts"
import { MERGE_RUN_POLL_MS, MergeRunGate } from "./merge-run-gate.tsx"
import { readMergeRun, storeMergeRun } from "./stored-merge-run.ts"

afterEach(() => sessionStorage.clear())

const STATUS = /\/status$/
const RESUME = /\/resume$/

const stuckRun = async () => {
  const backend = await connectToLocalBackend()
  const advance = stopClock()
  const { mergeRuns } = backend.world.team
  const run = mergeRuns.start(MARA.id, MARA.organizationId, [{ name: "moving", run: () => {} }])
  mergeRuns.controls.nextFailure = "Timed out."
  mergeRuns.advance(run)
  storeMergeRun("token", run.id)
  const gate = (
    <MergeRunGate mergeRunId={run.id} invitationId="invitation">
      Welcome
    </MergeRunGate>
  )
  return { ...backend, advance, run, show: () => renderApp(gate, { backend }) }
}

const shows = (text: string | RegExp) => until(() => screen.queryByText(text))
const resume = () => fireEvent.click(screen.getByText("Resume setup"))

test("polling outlasts a failed read, finds the run stuck, and ends once the resumed run has finished", async () => {
  const events = recordAnalytics()
  const { advance, controls, show } = await stuckRun()
  controls.addFault({ path: STATUS, refuse: { status: 503 } })
  await show()
  await until(() => controls.requestsTo(STATUS).length === 1)
  screen.getByText("Welcome")
  // Long enough for a poll even if the failed answer is still on its way.
  await advance(6 * MERGE_RUN_POLL_MS)
  await shows("Resume setup")
  expect(events).toEqual([["invitation.merge_stuck_viewed", { invitationId: "invitation" }]])

  controls.addFault({ path: RESUME, refuse: { status: 503 } })
  resume()
  await shows("Couldn't resume. Try again.")
  resume()
  await shows("Welcome")
  await advance(7 * MERGE_RUN_POLL_MS)
  await until(() => readMergeRun("token") === null)
})

test("the stuck view returns when the answer after a resume is still stuck", async () => {
  const { controls, run, show } = await stuckRun()
  await show()
  await shows("Resume setup")
  const body = { mergeRunId: run.id, status: "running", state: "", lastFailureReason: null, progress: "stuck" }
  controls.addFault({ path: RESUME, refuse: { status: 200, body } })
  resume()
  await until(() => controls.requestsTo(STATUS).length === 2)
  await shows("Resume setup")

  controls.addFault(refusal(RESUME, 404, "AdmissionRunNotFound"))
  resume()
  await shows(/^We couldn't find this setup run/)
  expect(screen.queryByRole("button")).toBeNull()
})

test.each([
  [404, { _tag: "AdmissionRunNotFound" }],
  [200, { mergeRunId: "", status: "abandoned", state: "", lastFailureReason: null, progress: "stuck" }],
  [200, { mergeRunId: "", status: "completed", state: "", lastFailureReason: null, progress: "finished" }],
])("the answer %i %j ends the polling and removes the stored run", async (status, body) => {
  const { advance, controls, show } = await stuckRun()
  controls.addFault({ path: STATUS, refuse: { status, body } })
  await show()
  await until(() => readMergeRun("token") === null)
  await advance(2 * MERGE_RUN_POLL_MS)
  const start = performance.now()
  await until(() => performance.now() - start > 100) // The time that a request would need to arrive.
  screen.getByText("Welcome")
  expect(controls.requestsTo(STATUS)).toHaveLength(1)
})
