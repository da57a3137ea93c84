// @vitest-environment happy-dom
import { act, cleanup, fireEvent, renderHook, screen } from "@testing-library/react"
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest"
import { ToastProvider } from "./toast-provider.tsx"
import { ToastAction } from "./toast.tsx"
import { type ToastRequest, useGlobalToast } from "./use-global-toast.ts"

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

const renderToasts = () => {
  const { showToast } = renderHook(useGlobalToast, { wrapper: ToastProvider }).result.current
  return { showToast, show: (request: ToastRequest) => act(() => showToast(request)) }
}
const pass = (ms: number) => act(() => void vi.advanceTimersByTime(ms))
const shown = () => screen.queryAllByRole("listitem").map((toast) => toast.textContent)

test("a new toast replaces the old one and has its own full time", () => {
  const { show } = renderToasts()
  show({ title: "First", duration: 1000 })
  pass(900)
  show({ title: "Second", duration: 1000 })
  pass(999)
  expect(shown()).toEqual(["Second"])
  pass(1)
  expect(shown()).toEqual([])
})

test("an offer to undo stays for its own time below later toasts, and while any toast has the focus", () => {
  const { show } = renderToasts()
  const ended: Array<string> = []
  const offer = (name: string) =>
    show({
      title: `${name} deleted`,
      undo: {
        altText: `Undo deleting ${name}`,
        durationMs: 1000,
        onUndo: () => ended.push(`${name} undone`),
        onEnd: () => ended.push(`${name} gone`),
      },
    })
  offer("First")
  pass(500)
  offer("Second")
  show({ title: "Saved", duration: 1000 })
  show({ title: "Renamed", duration: 1000 })
  expect(shown()).toEqual(["First deletedUndo", "Second deletedUndo", "Renamed"])
  pass(500)
  expect([shown(), ended]).toEqual([["Second deletedUndo", "Renamed"], ["First gone"]])

  offer("Third")
  const [second, third] = screen.getAllByRole("button", { name: "Undo" })
  act(() => second!.focus())
  pass(60_000)
  expect([shown(), ended]).toEqual([["Second deletedUndo", "Third deletedUndo"], ["First gone"]])
  fireEvent.click(third!)
  act(() => second!.blur())
  pass(999)
  expect(shown()).toEqual(["Second deletedUndo"])
  pass(1)
  expect([shown(), ended]).toEqual([[], ["First gone", "Third undone", "Third gone", "Second gone"]])
})

test("after a keyboard user's deletion, there are twenty seconds to reach its toast", () => {
  document.documentElement.dataset["inputModality"] = "keyboard"
  onTestFinished(() => void delete document.documentElement.dataset["inputModality"])
  renderToasts().show({ title: "Deleted", undo: { altText: "Undo it", durationMs: 5000, onUndo: () => {} } })
  pass(19_999)
  expect(shown()).toEqual(["DeletedUndo"])
  pass(1)
  expect(shown()).toEqual([])
})

test("an endless toast stays until it is dismissed", () => {
  renderToasts().show({ title: "Allow the microphone", duration: Infinity })
  pass(3_600_000)
  fireEvent.click(screen.getByRole("button", { name: "Dismiss notification" }))
  expect(shown()).toEqual([])
})

test("an action can show the next toast, which stays when the action's own toast closes", () => {
  const { show, showToast } = renderToasts()
  show({
    title: "Deleted",
    action: (
      <ToastAction altText="Undo it" onClick={() => showToast({ title: "Restored" })}>
        Undo
      </ToastAction>
    ),
  })
  fireEvent.click(screen.getByRole("button", { name: "Undo" }))
  expect(shown()).toEqual(["Restored"])
})

test("a toast that is dismissed by keyboard returns the focus to where it was", () => {
  renderToasts().show({ title: "Saved" })
  const origin = document.body.appendChild(document.createElement("button"))
  onTestFinished(() => origin.remove())
  origin.focus()
  const dismiss = screen.getByRole("button", { name: "Dismiss notification" })
  act(() => dismiss.focus())
  fireEvent.click(dismiss)
  expect(document.activeElement).toBe(origin)
})

test("a toast that was dismissed under the pointer does not leave the next one paused", () => {
  const { show } = renderToasts()
  show({ title: "First" })
  fireEvent.pointerMove(screen.getByRole("listitem"))
  fireEvent.click(screen.getByRole("button", { name: "Dismiss notification" }))
  show({ title: "Second", duration: 1000 })
  expect(shown()).toEqual(["Second"])
  pass(1000)
  expect(shown()).toEqual([])
})

test.each<[ToastRequest, string, string]>([
  [{ title: "Saved" }, "stacked", "ph:check-circle"],
  [{ title: "Failed", variant: "error", action: "Retry" }, "inline", "ph:x-circle"],
  [{ title: "Note", variant: "info", action: "Open", description: "More" }, "stacked", "ph:info"],
])("%j is %s with %s", (request, layout, icon) => {
  renderToasts().show(request)
  const toast = screen.getByRole("listitem")
  expect([toast.dataset["layout"], toast.querySelector("svg")?.dataset["icon"]]).toEqual([layout, icon])
})

test("outside the provider the hook throws an error that names it", () => {
  expect(() => renderHook(useGlobalToast)).toThrow("useGlobalToast must be used within ToastProvider")
})
