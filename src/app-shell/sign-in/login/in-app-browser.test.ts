// @vitest-environment happy-dom
import { act, cleanup, renderHook } from "@testing-library/react"
import { expect, onTestFinished, test, vi } from "vitest"
import { setOnWindow } from "#testing/page.ts"
import { useInAppBrowserBanner } from "./in-app-browser.ts"

test.each([
  ["Mozilla/5.0 (iPhone; CPU iPhone OS 17_4) Safari", null, "never"],
  ["Twitterbot/1.0 Baseline/2", null, "never"],
  ["Mozilla/5.0 (iPhone; CPU iPhone OS 16_1) Instagram", null, "at once"],
  ["Mozilla/5.0 (X11) Line/13", null, "at once"],
  ["Mozilla/5.0 (iPad; CPU OS 17_4) [LinkedInApp]", "x-safari-http://localhost:3000/", "later"],
  [
    "Mozilla/5.0 (Linux; Android 14; wv)",
    "intent://localhost:3000/#Intent;scheme=https;package=com.android.chrome;S.browser_fallback_url=http%3A%2F%2Flocalhost%3A3000%2F;end",
    "later",
  ],
])("%s", (userAgent, sentTo, banner) => {
  vi.useFakeTimers()
  setOnWindow("navigator", { userAgent })
  const assign = vi.spyOn(window.location, "assign").mockImplementation(() => {})
  onTestFinished(() => {
    cleanup()
    assign.mockRestore()
    vi.useRealTimers()
  })
  const { result } = renderHook(useInAppBrowserBanner)
  const showsAfter = (ms: number) => {
    act(() => void vi.advanceTimersByTime(ms))
    return result.current
  }
  expect([showsAfter(0), showsAfter(2000)]).toEqual([banner === "at once", banner !== "never"])
  expect(assign.mock.lastCall?.[0] ?? null).toBe(sentTo)
})
