import { expect, test } from "vitest"
import { makeTestRuntime } from "../../common/test-runtime.fixture.ts"
import { resolveAutoUpdater } from "./resolve-auto-updater.ts"

test("an update service that can't be loaded is logged, and the app still starts", async () => {
  const { logs, run } = makeTestRuntime()
  expect(await run(resolveAutoUpdater(() => Promise.reject(new Error("damaged"))))).toBeUndefined()
  expect(logs).toMatchObject([{ level: "Error", annotations: { error: "Error: damaged" } }])
})
