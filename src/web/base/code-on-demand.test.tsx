// @vitest-environment happy-dom
import { act, screen } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import { renderPage } from "#testing/render-app.tsx"
import { dialogOnDemand } from "./code-on-demand.tsx"

test.each([true, false])(
  "a dialog whose code can't be loaded closes with a toast if still open: %s",
  async (isOpen) => {
    const code = Promise.withResolvers<never>()
    const Dialog = dialogOnDemand(() => code.promise)
    const onOpenChange = vi.fn<(open: boolean) => void>()
    const { rerender } = await renderPage(<Dialog open onOpenChange={onOpenChange} />)
    rerender(<Dialog open={isOpen} onOpenChange={onOpenChange} />)

    await act(async () => code.reject(new Error("The file is gone")))
    expect(onOpenChange.mock.calls).toEqual(isOpen ? [[false]] : [])
    expect(screen.queryByText("Couldn't open this") !== null).toBe(isOpen)
  },
)
