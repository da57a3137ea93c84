// @vitest-environment happy-dom
import { expect, test, vi } from "vitest"
import { clearGoogleCalendarImportOwed, subscribeCalendarImportOwed } from "./calendar-consent.ts"

test("a listener hears of pending imports from this page and others until it is removed", () => {
  const listener = vi.fn<() => void>()
  const fromAnotherPage = (key: string | null) => window.dispatchEvent(new StorageEvent("storage", { key }))
  const unsubscribe = subscribeCalendarImportOwed(listener)
  clearGoogleCalendarImportOwed()
  fromAnotherPage("orvo.desktop.calendarImportOwed.microsoft")
  fromAnotherPage(null)
  fromAnotherPage("app-shell:theme")
  unsubscribe()
  fromAnotherPage(null)
  expect(listener).toHaveBeenCalledTimes(3)
})
