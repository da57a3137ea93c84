// @vitest-environment happy-dom
import { act } from "@testing-library/react"
import { expect, test } from "vitest"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { showHook, stopClock, until } from "#testing/hosting.tsx"
import { useDesktopSettings } from "./use-desktop-settings.ts"
import { useRereadWhileFailed } from "./use-reread-while-failed.ts"

test("a saved change is read back; a refused one is reported and changes nothing", async () => {
  const { controls } = await connectToLocalBackend()
  const { result } = await showHook(useDesktopSettings)
  await until(() => result.current.settings)

  expect(await act(() => result.current.updateSettings({ recordingMode: "call_participant" }))).toBe(true)
  await until(() => result.current.settings?.recordingMode === "call_participant")

  controls.addFault({ path: /migration\/apply/, refuse: { status: 500 } })
  expect([await act(() => result.current.applyMigration()), result.current.saveError]).toEqual([false, null])

  controls.addFault({ method: "PUT", path: "/api/v1/desktop/settings", refuse: { status: 500 } })
  expect(await act(() => result.current.updateSettings({ recordingMode: "notetaker" }))).toBe(false)
  expect(result.current.saveError?.message).toBe("Failed to update desktop settings")
  expect(result.current.settings?.recordingMode).toBe("call_participant")
})

test("a failed read is repeated with a growing delay of a minute at most", async () => {
  const advance = stopClock()
  const [start, seconds] = [Date.now(), new Array<number>()]
  const reread = () => void seconds.push((Date.now() - start) / 1000)
  await showHook(() => useRereadWhileFailed(true, reread))
  await advance(200_000)
  expect(seconds).toEqual([1, 3, 7, 15, 31, 63, 123, 183])
})
