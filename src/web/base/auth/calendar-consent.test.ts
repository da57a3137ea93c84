// @vitest-environment happy-dom
import { expect, test, vi } from "vitest"
import { clearGoogleCalendarImportOwed, subscribeCalendarImportOwed } from "./calendar-consent.ts"

test("an owed import is followed in this page and in others, until the listener leaves", () => {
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
