import { Latch } from "effect"
import { expect, test, vi } from "vitest"
import { makeTestRuntime } from "../../common/test-runtime.fixture.ts"
import type { UpdateService } from "../../platform/update-service.ts"
import { DEFAULT_CHECK_TIMEOUT_MS } from "./auto-updater.ts"
import { deferUpdateService, UPDATER_LOAD_DELAY_MS } from "./deferred-update-service.ts"

const SETTINGS = { feedUrl: "https://updates.example", channel: "latest", installOnQuit: true }
const RELEASE = { version: "2.0.0", releaseNotes: "", downloadUrl: "" }

const setUp = (load: () => Promise<UpdateService>) => {
  const { advance, runFork } = makeTestRuntime()
  const window = Latch.makeUnsafe(false)
  const service = deferUpdateService({ load, firstWindowLoaded: window.await, runFork })
  service.configure(SETTINGS)
  service.onDownloaded(() => {})
  service.onError(() => {})
  return { advance, service, window }
}

test("the library is imported after the first window, and set up before the check that waited for it", async () => {
  const steps: Array<string> = []
  const note = (step: string) => () => void steps.push(step)
  const { advance, service, window } = setUp(async () => {
    steps.push("import")
    return {
      configure: note("configure"),
      onDownloaded: note("onDownloaded"),
      onError: note("onError"),
      checkForUpdates: async () => (steps.push("check"), RELEASE),
      downloadUpdate: async () => {},
      quitAndInstall: () => {},
    }
  })
  const check = service.checkForUpdates()
  await advance(20_000)
  window.openUnsafe()
  await advance(UPDATER_LOAD_DELAY_MS - 1)
  expect(steps).toEqual([])
  await advance(1)
  expect(await check).toBe(RELEASE)
  expect(steps).toEqual(["import", "configure", "onDownloaded", "onError", "check"])
})

test("when the import fails, a check fails instead of finding the app up to date", async () => {
  const { advance, service, window } = setUp(() => Promise.reject(new Error("damaged")))
  window.openUnsafe()
  await advance(UPDATER_LOAD_DELAY_MS)
  await expect(service.checkForUpdates()).rejects.toThrow("could not be loaded")
})

test("a window that never finishes loading delays the import by less than the time limit of a check", async () => {
  const load = vi.fn<() => Promise<UpdateService>>(() => new Promise(() => {}))
  await setUp(load).advance(DEFAULT_CHECK_TIMEOUT_MS - 1)
  expect(load).toHaveBeenCalledOnce()
})
