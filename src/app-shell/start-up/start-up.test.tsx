// @vitest-environment happy-dom
import { cleanup, render, screen } from "@testing-library/react"
import { afterEach, expect, test, vi } from "vitest"
import { recordConsole } from "#testing/page.ts"
import { AppErrorBoundary } from "./app-error-boundary.tsx"
import { installGlobalErrorReporter } from "#contract/common/global-error-reporter.ts"
import { trackInputModality } from "./input-modality.ts"
import { canReload, onCodeLoadError, reloadAfterStaleCode } from "./stale-code.ts"

afterEach(() => {
  cleanup()
  sessionStorage.clear()
  vi.restoreAllMocks()
})

const refuse = () => {
  throw new Error("refused")
}

test("stale code reloads the page at most once in ten seconds, and never if that can't be recorded", () => {
  const reload = vi.fn<() => void>()
  const failAt = (ms: number) => reloadAfterStaleCode({ now: () => 100_000 + ms, reload })
  sessionStorage.setItem("chunk-reload-at", "not a number")
  expect([0, 9000, 11_000].map(failAt)).toEqual([true, false, true])
  expect(reloadAfterStaleCode({ storage: { getItem: () => null, setItem: refuse }, reload })).toBe(false)
  expect(reload).toHaveBeenCalledTimes(2)
})

test.each([
  ["answers", 1, async () => new Response(null, { status: 404 })],
  ["redirects", 1, async () => Response.error()], // It has the status 0, too.
  ["fails", 0, async () => new Response(null, { status: 503 })],
  ["can't be reached", 0, async () => refuse()],
])("code that fails to load while the server %s reloads the page %d times", async (_, reloads, answer) => {
  vi.spyOn(globalThis, "fetch").mockImplementation(answer)
  const reload = vi.spyOn(window.location, "reload").mockImplementation(() => {})
  await onCodeLoadError(new Event("vite:preloadError"))
  expect(reload).toHaveBeenCalledTimes(reloads)
})

test("code that a reload didn't bring doesn't reload the page again, however often it is requested", async () => {
  vi.spyOn(globalThis, "fetch").mockImplementation(async () => new Response())
  const reload = vi.spyOn(window.location, "reload").mockImplementation(() => {})
  const now = vi.spyOn(Date, "now")
  const failAt = async (ms: number, file: string) => {
    now.mockReturnValue(100_000 + ms)
    await onCodeLoadError(Object.assign(new Event("vite:preloadError"), { payload: new Error(file) }))
    return reload.mock.calls.length
  }
  expect([await failAt(0, "flags.js"), await failAt(2000, "flags.js"), await failAt(15_000, "flags.js")]).toEqual([
    1, 1, 1,
  ])
  expect(await failAt(20_000, "home.js")).toBe(2)
})

test.each([
  ["Something broke", 0],
  ["Failed to fetch dynamically imported module: /assets/home.js", 1],
])("the error page shows %j and reloads %d times", async (message, reloads) => {
  recordConsole("error")
  vi.spyOn(globalThis, "fetch").mockImplementation(async () => new Response())
  const reload = vi.spyOn(window.location, "reload").mockImplementation(() => {})
  const Broken = () => {
    throw new Error(message)
  }
  render(
    <AppErrorBoundary>
      <Broken />
    </AppErrorBoundary>,
  )
  expect(screen.getByRole("main").textContent).toContain(`Application Error${message}`)
  expect(screen.getByText("Component Stack").parentElement?.textContent).toContain("Broken")
  await canReload()
  expect(reload).toHaveBeenCalledTimes(reloads)
})

test.each([
  ["error", { error: new TypeError("bad"), filename: "a.js", lineno: 7 }, ["[uncaught]", "TypeError: bad", "a.js:7"]],
  ["error", { message: "Script error.", filename: "" }, ["[uncaught]", "Script error.", "<unknown>"]],
  ["error", { message: "x", filename: "a.js" }, ["[uncaught]", "x", "a.js:0"]],
  ["unhandledrejection", { reason: { a: 1 } }, ["[unhandledrejection]", '{"a":1}', "<promise>"]],
  ["unhandledrejection", {}, ["[unhandledrejection]", "undefined", "<promise>"]],
  ["unhandledrejection", { reason: { toJSON: refuse } }, ["[unhandledrejection]", "<undescribable>", "<promise>"]],
])("global report %#", (type, fields, texts) => {
  const target = new EventTarget()
  const reports: Array<unknown> = []
  installGlobalErrorReporter({ target: target as Window, report: (...report) => reports.push(report) })
  target.dispatchEvent(Object.assign(new Event(type), fields))
  expect(reports).toEqual([texts])
})

test("only a key that moves the focus counts as keyboard use, until the next press of the pointer", () => {
  const root = document.createElement("div")
  const stop = trackInputModality(window, root)
  const after = (key: string) => {
    window.dispatchEvent(key === "click" ? new Event("pointerdown") : new KeyboardEvent("keydown", { key }))
    return root.dataset["inputModality"]
  }
  expect(["a", "Tab", "Enter", "click"].map(after)).toEqual(["pointer", "keyboard", "keyboard", "pointer"])
  stop()
})
