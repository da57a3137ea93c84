// @vitest-environment happy-dom
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { TooltipProvider } from "./tooltip-provider.tsx"
import { Tooltip, TooltipContent, TooltipTrigger } from "./tooltip.tsx"

beforeEach(() => {
  vi.useFakeTimers()
  render(
    <TooltipProvider>
      {["Pin", "Copy"].map((name) => (
        <Tooltip key={name}>
          <TooltipTrigger>{name}</TooltipTrigger>
          <TooltipContent>{name}</TooltipContent>
        </Tooltip>
      ))}
    </TooltipProvider>,
  )
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

const button = (name: string) => screen.getByRole("button", { name })
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
const shown = () => screen.queryAllByRole("tooltip").map((tooltip) => tooltip.textContent)
const hover = (name: string) => fireEvent.pointerMove(button(name), { clientX: 500, clientY: 500 })

test("the first tooltip waits for the delay, the next one doesn't, and after a pause the delay is back", async () => {
  hover("Pin")
  await pass(299)
  expect(shown()).toEqual([])
  await pass(1)
  expect(shown()).toEqual(["Pin"])

  fireEvent.pointerLeave(button("Pin"))
  hover("Copy") // Leaves the way to the first tooltip, which closes it.
  expect(shown()).toEqual([])
  hover("Copy")
  expect(shown()).toEqual(["Copy"])

  fireEvent.click(button("Copy"))
  await pass(300)
  hover("Pin")
  expect(shown()).toEqual([])
})

test.each<[string, (trigger: HTMLElement) => unknown]>([
  ["a pointer that passes by", (trigger) => [fireEvent.pointerMove(trigger), fireEvent.pointerLeave(trigger)]],
  ["a finger", (trigger) => fireEvent.pointerMove(trigger, { pointerType: "touch" })],
  ["focus from a press", (trigger) => [fireEvent.pointerDown(trigger), act(() => trigger.focus())]],
  // Only the event, so `:focus-visible` doesn't match.
  ["focus that the browser draws no ring for", (trigger) => fireEvent.focus(trigger)],
])("%s opens no tooltip", async (_name, interact) => {
  interact(button("Pin"))
  await pass(1000)
  expect(shown()).toEqual([])
})

test("keyboard focus opens a tooltip at once, and the next one that opens closes it", () => {
  act(() => button("Pin").focus())
  expect(shown()).toEqual(["Pin"])
  hover("Copy")
  expect(shown()).toEqual(["Copy"])
})
