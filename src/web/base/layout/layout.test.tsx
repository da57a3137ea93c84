// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, renderHook, screen } from "@testing-library/react"
import { afterEach, expect, test } from "vitest"
import { recordAnalytics } from "#testing/analytics.ts"
import { freshAtoms } from "#testing/atoms.tsx"
import { recordConsole, setOnWindow } from "#testing/page.ts"
import { SidebarWidthContext } from "./frame-state.ts"
import { RAIL_WIDTH_STORAGE_KEY, RightRail } from "./right-rail.tsx"
import { usePersistedBoolean } from "./use-persisted-value.ts"
import { useRailAutoRestore } from "./use-rail-auto-restore.ts"
import { useRailSections } from "./use-rail-sections.ts"

afterEach(() => {
  cleanup()
  localStorage.clear()
})

test("a stored flag that is malformed reads as its default, and two quick toggles flip twice", () => {
  localStorage.setItem("flag", "yes")
  const { result } = renderHook(() => usePersistedBoolean("flag", { defaultValue: false }), { wrapper: freshAtoms() })
  expect(result.current.value).toBe(false)
  act(() => {
    result.current.toggle()
    result.current.toggle()
  })
  expect([result.current.value, localStorage.getItem("flag")]).toEqual([false, "false"])
})

test("when storage refuses a write, the value still changes", () => {
  const warnings = recordConsole("warn")
  const refuse = () => {
    throw new Error("refused")
  }
  setOnWindow("localStorage", { getItem: refuse, setItem: refuse, clear: () => {} })
  const { result } = renderHook(() => usePersistedBoolean("flag", { defaultValue: true }), { wrapper: freshAtoms() })
  act(() => result.current.toggle())
  expect(result.current.value).toBe(false)
  expect(warnings.map(([message]) => message)).toEqual([
    "usePersistedBoolean: localStorage read failed; using default",
    "usePersistedBoolean: localStorage write failed; value kept in memory only",
  ])
})

test("each scope remembers its own open rail sections", () => {
  const events = recordAnalytics()
  const { result, rerender } = renderHook(useRailSections, {
    initialProps: "thread" as "thread" | "workspace",
    wrapper: freshAtoms(),
  })
  act(() => result.current.toggle("context"))
  rerender("workspace")
  expect(result.current.isOpen("context")).toBe(true)
  rerender("thread")
  expect(result.current.isOpen("context")).toBe(false)
  expect(events).toEqual([["app_shell.rail.section_toggled", { scopeType: "thread", section: "context" }]])
})

test.each([
  ["an open rail comes back", true, {}, 1],
  ["a closed one doesn't", false, {}, 0],
  ["nor one that the user has given up", true, { cancel: true }, 0],
  ["nor another page's", true, { scope: "b" }, 0],
])("after something took its place, %s", (_, railOpen, between: { cancel?: boolean; scope?: string }, openings) => {
  let opened = 0
  const base = { scope: "a", occupied: false, railOpen, openRail: () => void opened++ }
  const { result, rerender } = renderHook(useRailAutoRestore, { initialProps: base })
  rerender({ ...base, occupied: true, railOpen: false })
  if (between.cancel) result.current.cancelRestore()
  rerender({ ...base, scope: between.scope ?? "a", railOpen: false })
  expect(opened).toBe(openings)
})

const showRail = ({ stored = "", windowWidth = 1000, detail = "", sidebar = 250 }) => {
  setOnWindow("innerWidth", windowWidth)
  localStorage.setItem(RAIL_WIDTH_STORAGE_KEY, stored)
  render(
    <SidebarWidthContext value={sidebar}>
      <RightRail scope="thread" visible sectionContent={{}} detail={detail} onClose={() => {}} />
    </SidebarWidthContext>,
    { wrapper: freshAtoms() },
  )
  return screen.getByRole("separator", { name: "Resize rail" })
}

const railWidth = () => screen.getByRole("complementary").style.width

test.each([
  [{}, "380px"],
  [{ stored: "2000" }, "600px"],
  [{ stored: "2000", windowWidth: 700 }, "420px"],
  [{ stored: "2000", windowWidth: 500 }, "320px"],
  [{ stored: "2000", sidebar: 450 }, "550px"],
  [{ stored: "350", detail: "A detail" }, "480px"],
  [{ stored: "350", detail: "A detail", windowWidth: 800 }, "416px"],
  [{ stored: "2000", windowWidth: 800 }, "416px"],
])("the rail's width with %j", (options, width) => {
  showRail(options)
  expect(railWidth()).toBe(width)
})

test.each([
  [{ key: "ArrowLeft" }, "516"],
  [{ key: "ArrowUp", shiftKey: true }, "564"],
  [{ key: "Home" }, "480"],
  [{ key: "End" }, "600"],
  [{ key: "ArrowLeft", altKey: true }, "500"],
])("the key %j on the handle of a rail with a detail", (key, stored) => {
  fireEvent.keyDown(showRail({ stored: "500", detail: "A detail" }), key)
  expect([railWidth(), localStorage.getItem(RAIL_WIDTH_STORAGE_KEY)]).toEqual([`${stored}px`, stored])
})

test.each([
  ["pointerUp", "450"],
  ["pointerCancel", "400"],
] as const)("a drag of the rail that ends with %s", (ending, stored) => {
  const handle = showRail({ stored: "400" })
  fireEvent.pointerDown(handle, { pointerId: 1, button: 0, clientX: 600 })
  fireEvent.pointerUp(handle, { pointerId: 2, clientX: 0 })
  fireEvent[ending](handle, { pointerId: 1, clientX: 550 })
  expect([railWidth(), localStorage.getItem(RAIL_WIDTH_STORAGE_KEY)]).toEqual([`${stored}px`, stored])
})
