// @vitest-environment happy-dom
import { act } from "@testing-library/react"
import { expect, test } from "vitest"
import { ALL_GRANTED_SNAPSHOT } from "#contract/capture/permission-descriptors.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { installMainProcess } from "#testing/main-process.ts"
import { renderPageHook } from "#testing/render-app.tsx"
import { useOsPermissions } from "./use-os-permissions.ts"

test("in a browser every permission counts as granted", async () => {
  const { result } = await renderPageHook(useOsPermissions)
  expect([result.current.isGranted("microphone"), result.current.platform]).toEqual([true, null])
})

test("in the desktop app no permission counts as granted before the first snapshot, and a push wins over a late answer", async () => {
  const seed = Promise.withResolvers()
  const main = installMainProcess({ "permission:get-snapshot": seed.promise })
  const { result } = await renderPageHook(useOsPermissions)
  expect(result.current.allGranted([])).toBe(false)

  const pushed = { ...ALL_GRANTED_SNAPSHOT, microphone: "denied" }
  await main.push("permission:state-changed", pushed)
  await act(async () => seed.resolve({ snapshot: ALL_GRANTED_SNAPSHOT, platform: "win32" }))
  expect(result.current).toMatchObject({ snapshot: pushed, platform: "win32" })
})

test("a relaunch refused because of a recording is reported and tracked, and the next attempt resets it", async () => {
  const events = recordAnalytics()
  const statuses = ["recording-active", "relaunching"]
  installMainProcess({ "app:relaunch": () => ({ status: statuses.shift() }) })
  const { result } = await renderPageHook(useOsPermissions)
  await act(result.current.relaunchApp)
  expect(result.current.relaunchBlocked).toBe(true)
  await act(result.current.relaunchApp)
  expect(result.current.relaunchBlocked).toBe(false)
  expect(events).toEqual([["desktop.restart.blocked_by_recording", { trigger: "app_relaunch" }]])
})
