// @vitest-environment happy-dom
import { cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react"
import { afterEach, expect, test } from "vitest"
import { ResizeHandle } from "#design-system/controls/resize-handle.tsx"
import { recordAnalytics } from "#testing/analytics.ts"
import { setOnWindow } from "#testing/page.ts"
import { useSidebarResize } from "./use-sidebar-resize.ts"

const KEY = "app-shell:sidebar-width"

afterEach(() => {
  cleanup()
  localStorage.clear()
})

const Handle = ({ enabled = true }) => {
  const { width, maxWidth, isDragging, handleProps } = useSidebarResize(enabled)
  return (
    <ResizeHandle
      label="Resize"
      edge="right"
      min={0}
      max={maxWidth}
      value={width}
      {...{ isDragging, ...handleProps }}
    />
  )
}

const show = (stored: string, windowWidth = 1400) => {
  setOnWindow("innerWidth", windowWidth)
  localStorage.setItem(KEY, stored)
  return render(<Handle />)
}

const handle = () => screen.getByRole("separator")
const shownAndStored = () => `${handle().getAttribute("aria-valuenow")} ${localStorage.getItem(KEY)}`
const pointer = (kind: "pointerDown" | "pointerMove" | "pointerUp" | "pointerCancel", clientX: number) =>
  fireEvent[kind](handle(), { pointerId: 1, button: 0, clientX })

test.each([
  ["900", 1400, "400"],
  ["900", 1000, "350"],
  ["300", 500, "220"],
  ["wide", 1400, "280"],
  ["", 1400, "280"],
])("the stored width %j in a window of %i shows as %s", (stored, windowWidth, shown) => {
  show(stored, windowWidth)
  expect(handle().getAttribute("aria-valuenow")).toBe(shown)
})

test.each<[string, () => unknown, string]>([
  ["a release stores the width", () => pointer("pointerUp", 130), "350 350"],
  ["near the default it snaps", () => pointer("pointerUp", 66), "280 280"],
  ["a release where it began is a click", () => pointer("pointerUp", 100), "320 320"],
  ["a cancel stores the last position", () => pointer("pointerCancel", 0), "340 340"],
  [
    "Escape ends it for good",
    () => [fireEvent.keyDown(window, { key: "Escape" }), pointer("pointerUp", 130)],
    "320 320",
  ],
])("in a drag, %s", async (_, end, expected) => {
  show("320")
  pointer("pointerDown", 100)
  pointer("pointerMove", 120)
  await waitFor(() => expect(shownAndStored()).toBe("340 320"))
  end()
  expect([shownAndStored(), document.body.style.cursor]).toEqual([expected, ""])
})

test("a width set by keyboard is stored on blur, and discarded when the window or the layout changes first", async () => {
  const events = recordAnalytics()
  const { rerender } = show("272")
  const nudge = () => fireEvent.keyDown(handle(), { key: "ArrowRight" })
  nudge()
  expect(shownAndStored()).toBe("280 272")
  fireEvent.resize(window)
  fireEvent.blur(handle())
  await waitFor(() => expect(shownAndStored()).toBe("272 272"))

  nudge()
  rerender(<Handle enabled={false} />)
  expect(shownAndStored()).toBe("272 272")
  rerender(<Handle />)

  nudge()
  nudge()
  fireEvent.blur(handle())
  expect(shownAndStored()).toBe("296 296")
  expect(events).toEqual([["app_shell.sidebar.resized", { width: 296, persisted: true }]])
  fireEvent.doubleClick(handle())
  expect(shownAndStored()).toBe("280 280")
})
