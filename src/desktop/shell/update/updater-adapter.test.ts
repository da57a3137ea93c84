import { Effect } from "effect"
import { expect, test, vi } from "vitest"
import { makeTestRuntime } from "../../common/test-runtime.fixture.ts"
import type { DiagnosticsReporter } from "./diagnostics-reporter.ts"
import { infoOfVersion } from "./staged-releases.ts"
import { makeUpdaterAdapter } from "./updater-adapter.ts"
import { FEED } from "./updater.fixture.ts"

test.each([
  ["1.9.0", "version below floor", "update_download_recheck_below_floor"],
  ["soon", "unparseable version", "update_download_recheck_unparseable_version"],
])("the floor holds again at the download of %s", async (version, reason, code) => {
  const { run, runFork } = makeTestRuntime()
  const report = vi.fn<DiagnosticsReporter["report"]>()
  const unasked = () => Promise.reject(new Error("not asked for"))
  const service = { configure: () => {}, checkForUpdates: unasked, downloadUpdate: unasked }
  const { downloadUpdate } = makeUpdaterAdapter(
    { service, platform: "win32", arch: "x64", diagnostics: { report }, mode: "auto-stage", runFork },
    { ...FEED, minimumVersion: "2.0.0" },
  )
  expect(await run(Effect.flip(downloadUpdate(infoOfVersion(version))))).toMatchObject({
    message: `download rejected: ${reason}`,
  })
  expect(report.mock.calls).toEqual([["auto_updater", "error", code, { version, floor: "2.0.0" }]])
})
