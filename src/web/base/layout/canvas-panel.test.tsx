// @vitest-environment happy-dom
import { render, screen } from "@testing-library/react"
import { expect, test } from "vitest"
import { stopClock } from "#testing/time.ts"
import { CanvasPanel } from "./canvas-panel.tsx"

const panel = (content: string | null) => (
  <CanvasPanel ariaLabel="Meeting details" open={content !== null}>
    {content}
  </CanvasPanel>
)

test("a closed panel slides out inert with its last content, unless it is opened again meanwhile", async () => {
  const advance = stopClock()
  const { container, rerender } = render(panel(null))
  expect(container.innerHTML).toBe("")

  rerender(panel("Pilot review"))
  const dialog = screen.getByRole("dialog", { name: "Meeting details" })
  rerender(panel(null))
  await advance(399)
  expect([dialog.textContent, dialog.hasAttribute("inert")]).toEqual(["Pilot review", true])

  rerender(panel("Renewal"))
  await advance(1000)
  expect([container.textContent, dialog.hasAttribute("inert")]).toEqual(["Renewal", false])

  rerender(panel(null))
  await advance(400)
  expect(container.innerHTML).toBe("")
})

test("a panel that closes while it contains the focus returns the focus", () => {
  const host = (content: string | null) => (
    <>
      <button>Open call</button>
      <CanvasPanel ariaLabel="Meeting details" open={content !== null}>
        <button>{content}</button>
      </CanvasPanel>
    </>
  )
  const { rerender } = render(host(null))
  const opener = screen.getByText("Open call")
  opener.focus()
  rerender(host("Close"))
  screen.getByText("Close").focus()
  rerender(host(null))
  expect(document.activeElement).toBe(opener)
})
