// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react"
import { StrictMode } from "react"
import { expect, onTestFinished, test, vi } from "vitest"
import { DesktopHandoffPage } from "./desktop-handoff-page.tsx"

const open = (query: string) => {
  vi.useFakeTimers()
  window.history.replaceState(null, "", `/auth/desktop/callback${query}`)
  const assign = vi.spyOn(window.location, "assign").mockImplementation(() => {})
  onTestFinished(() => {
    cleanup()
    assign.mockRestore()
    vi.useRealTimers()
    window.history.replaceState(null, "", "/")
  })
  render(<DesktopHandoffPage />, { wrapper: StrictMode })
  return () => assign.mock.calls.flat()
}
const pageText = () => screen.getByRole("main").textContent

test("the code is passed to the app once and removed from the URL; an app that opens late is still confirmed", () => {
  const links = open("?state=s+1&extra=x&code=c")
  expect([links(), window.location.search]).toEqual([["orvo://auth/callback?code=c&state=s+1"], ""])
  expect(pageText()).toBe("Opening Orvo…")

  act(() => void vi.advanceTimersByTime(3000))
  fireEvent.click(screen.getByRole("button", { name: "Open Orvo" }))
  expect(links()[1]).toBe(links()[0])

  fireEvent.blur(window)
  expect(pageText()).toContain("Connection received")
})

test.each([
  ["?error=access_denied&state=s", ["orvo://auth/callback?error=access_denied&state=s"], "Sign-in was cancelled."],
  [
    "?error=access_denied&error_description=AADSTS90094",
    ["orvo://auth/callback?error=access_denied&error_description=AADSTS90094"],
    "Return to Orvo to see how you can sign in.",
  ],
  ["?code=c", [], "Return to Orvo and try signing in again."],
])("%s doesn't complete", (query, opened, text) => {
  const links = open(query)
  fireEvent.blur(window)
  expect(links()).toEqual(opened)
  expect(screen.getByRole("alert").textContent).toContain(text)
})
