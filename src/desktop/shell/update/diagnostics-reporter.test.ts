import { Effect } from "effect"
import { expect, test } from "vitest"
import { makeTestRuntime } from "../../common/test-runtime.fixture.ts"
import { ApiClientError } from "../backend/api-client-error.ts"
import { makeDiagnosticsReporter } from "./diagnostics-reporter.ts"

test("a failed report is retried once after five seconds, and then dropped with a warning", async () => {
  const { advance, logs, now, runFork } = makeTestRuntime(0)
  const sentAt: Array<number> = []
  const reportClientDiagnostic = () =>
    Effect.suspend(() => {
      sentAt.push(now())
      return Effect.fail(new ApiClientError({ message: "offline", status: null, errorTag: null }))
    })
  makeDiagnosticsReporter({ api: { reportClientDiagnostic }, runFork }).report(
    "auto_updater",
    "error",
    "update_check_timeout",
    {},
  )
  await advance(60_000)
  expect(sentAt).toEqual([0, 5000])
  expect(logs).toMatchObject([
    { level: "Warn", annotations: { code: "update_check_timeout", cause: expect.stringContaining("offline") } },
  ])
})
