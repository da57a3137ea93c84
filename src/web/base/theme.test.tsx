// @vitest-environment happy-dom
import { act, cleanup, renderHook } from "@testing-library/react"
import { afterEach, expect, test } from "vitest"
import { recordAnalytics } from "#testing/analytics.ts"
import { setOnWindow } from "#testing/page.ts"
import { THEME_STORAGE_KEY, ThemeProvider, useTheme } from "./theme.tsx"

const root = () => document.documentElement
const load = () => renderHook(useTheme, { wrapper: ThemeProvider }).result

afterEach(() => {
  cleanup()
  localStorage.clear()
  root().removeAttribute("class")
  root().removeAttribute("style")
})

test("a light theme stored by an earlier release is removed once; one chosen by the user stays", () => {
  localStorage.setItem(THEME_STORAGE_KEY, "light")
  const first = load()
  expect([first.current.theme, localStorage.getItem(THEME_STORAGE_KEY), root().className]).toEqual([
    "dark",
    null,
    "dark",
  ])
  act(() => first.current.setTheme("light"))
  cleanup()
  expect([load().current.theme, root().className, root().style.colorScheme]).toEqual(["light", "", "light"])
})

test("system follows the OS at once, and only a real change is reported", () => {
  const events = recordAnalytics()
  const query = Object.assign(new EventTarget(), { matches: true })
  setOnWindow("matchMedia", () => query)
  const theme = load()
  act(() => theme.current.setTheme("system"))
  act(() => theme.current.setTheme("system"))
  query.matches = false
  act(() => void query.dispatchEvent(new Event("change")))
  expect(theme.current.resolvedTheme).toBe("light")
  expect(events).toEqual([["app_shell.theme.changed", { theme: "system", resolvedTheme: "dark" }]])
})

test("a theme chosen in another window applies here too", () => {
  const theme = load()
  localStorage.setItem(THEME_STORAGE_KEY, "light")
  act(() => void window.dispatchEvent(new StorageEvent("storage", { key: THEME_STORAGE_KEY })))
  expect([theme.current.theme, root().className]).toEqual(["light", ""])
})
