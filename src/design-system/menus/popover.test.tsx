// @vitest-environment happy-dom
import { fireEvent, render, screen } from "@testing-library/react"
import { expect, test } from "vitest"
import { Popover, PopoverContent, PopoverTrigger } from "./popover.tsx"

test("a click on the trigger opens the popover, and a second one closes it", async () => {
  render(
    <Popover>
      <PopoverTrigger>Details</PopoverTrigger>
      <PopoverContent>At ten</PopoverContent>
    </Popover>,
  )
  const trigger = screen.getByRole("button")
  fireEvent.click(trigger)
  await screen.findByRole("dialog")
  fireEvent.click(trigger)
  expect(screen.queryByRole("dialog")).toBeNull()
})
