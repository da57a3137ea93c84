// @vitest-environment happy-dom
import { act } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderPageHook } from "#testing/render-app.tsx"
import { stopClock, until } from "#testing/time.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { DesktopSettingsGroup } from "#web/api/desktop/desktop-settings-group.ts"
import { useDesktopSettings } from "./use-desktop-settings.ts"

test("a saved change is read back; a refused one is reported and changes nothing", async () => {
  const { controls } = await connectToLocalBackend()
  const { result } = await renderPageHook(useDesktopSettings)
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
  const path = "/api/v1/desktop/settings"
  const { controls } = await connectToLocalBackend()
  controls.addFault({ path, times: Infinity, refuse: { status: 500 } })
  stopClock()
  const [start, seconds] = [Date.now(), new Array<number>()]
  const { registry } = await renderPageHook(useDesktopSettings)
  const query = ApiClient.query(DesktopSettingsGroup, "getDesktopSettings", { rereadOnFocus: true })
  const isReading = () => registry.get(query).waiting
  for (let retry = 0; retry < 8; retry++) {
    await until(() => !isReading())
    for (let second = 0; second < 100 && !isReading(); second++) act(() => void vi.advanceTimersByTime(1000))
    seconds.push((Date.now() - start) / 1000)
  }
  expect(seconds).toEqual([1, 3, 7, 15, 31, 63, 123, 183])
})
