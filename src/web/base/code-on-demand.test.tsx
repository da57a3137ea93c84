// @vitest-environment happy-dom
import { act, screen } from "@testing-library/react"
import { expect, onTestFinished, test, vi } from "vitest"
import { recordConsole } from "#testing/page.ts"
import { renderPage } from "#testing/render-app.tsx"
import { componentOnDemand, dialogOnDemand, optionalOnDemand } from "./code-on-demand.tsx"

test.each([true, false])(
  "a dialog whose code can't be loaded closes with a toast if still open: %s",
  async (isOpen) => {
    // Rejected by hand, so that the dialog can be closed while its code is still loading.
    const code = Promise.withResolvers<never>()
    const Dialog = dialogOnDemand(() => code.promise)
    const onOpenChange = vi.fn<(open: boolean) => void>()
    const { rerender } = await renderPage(<Dialog open onOpenChange={onOpenChange} />)
    // With `false` the code is no longer needed: the effect's cleanup marks the failure as not
    // awaited, so neither the toast nor `onOpenChange` follows.
    rerender(<Dialog open={isOpen} onOpenChange={onOpenChange} />)

    await act(async () => code.reject(new Error("The file is gone")))
    expect(onOpenChange.mock.calls).toEqual(isOpen ? [[false]] : [])
    expect(screen.queryByText("Couldn't open this") !== null).toBe(isOpen)
  },
)

test.each([
  ["Optional", optionalOnDemand],
  ["Necessary", componentOnDemand],
])("%s code that was needed while the network was down is shown once it is back", async (_, onDemand) => {
  recordConsole("error")
  // The getter is replaced because the code reads `navigator.onLine` again at each attempt.
  const onLine = vi.spyOn(navigator, "onLine", "get").mockReturnValue(false)
  onTestFinished(() => onLine.mockRestore())
  // The loader itself would succeed. Offline it isn't even called, since the check before it
  // rejects.
  const Late = onDemand(async () => () => "Here")
  await renderPage(<Late />)
  expect(screen.queryByText("Here")).toBeNull()

  // This has to come before the event, whose listener tries again at once and would otherwise
  // still find the network down.
  onLine.mockReturnValue(true)
  window.dispatchEvent(new Event("online"))
  await screen.findByText("Here")
})
