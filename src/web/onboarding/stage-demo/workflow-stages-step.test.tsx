// @vitest-environment happy-dom
import { act, fireEvent, render, screen } from "@testing-library/react"
import { expect, onTestFinished, test, vi } from "vitest"
import { stopClock } from "#testing/time.ts"
import { WorkflowStagesStep } from "./workflow-stages-step.tsx"

/**
 * Starts the demonstration with the clock already stopped, since the first render sets timers, and
 * hands back the stage indexes reported so far.
 */
const showDemo = (reducedMotion = false) => {
  const advance = stopClock()
  const onStageChange = vi.fn<(index: number) => void>()
  const { unmount } = render(<WorkflowStagesStep reducedMotionOverride={reducedMotion} onStageChange={onStageChange} />)
  onTestFinished(unmount)
  return { advance, stages: () => onStageChange.mock.calls.map(([index]) => index) }
}

const press = (name: string) => act(() => fireEvent.click(screen.getByRole("button", { name })))
const tab = (name: string) => screen.getByRole("tab", { name, hidden: true })
/**
 * Each card carries this label once, so the count is that of cards with no hidden ancestor; cards
 * within a stage that isn't on show don't count either.
 */
const shownSuggestions = () =>
  screen.queryAllByText("Suggested follow up").filter((label) => !label.closest("[aria-hidden=true]")).length

test("the demonstration plays once, rests on its last stage, and can be replayed", async () => {
  const { advance, stages } = showDemo()
  await advance(7000)
  await advance(9000)
  await advance(9000)
  await advance(60_000)
  expect(stages()).toEqual([0, 1, 2])
  press("Play")
  // One millisecond short of the first stage's 7000: the pause drops that timer, and playing again
  // starts the full time anew, so another 6999 still isn't enough.
  await advance(6999)
  press("Pause")
  await advance(60_000)
  press("Play")
  await advance(6999)
  expect(stages()).toEqual([0, 1, 2, 0])
  await advance(1)
  expect(stages()).toEqual([0, 1, 2, 0, 1])
})

test("the keys of the stepper jump between the stages, around both ends", () => {
  const { stages } = showDemo()
  for (const key of ["ArrowLeft", "ArrowRight", "End", "Home"]) {
    fireEvent.keyDown(screen.getByRole("tab", { name: /^Stage/, selected: true }), { key })
  }
  // The 0 at the front is the report on mount; then left from the first stage wraps to the last,
  // and right from there to the first.
  expect(stages()).toEqual([0, 2, 0, 2, 0])
})

test("suggestions come one by one; a pause keeps those that are there until the stage begins again", async () => {
  const { advance } = showDemo()
  fireEvent.click(tab("Stage 2 of 3"))
  expect(tab("Transcript").getAttribute("aria-selected")).toBe("true")
  await advance(4000)
  expect([tab("Live call suggestions").getAttribute("aria-selected"), shownSuggestions()]).toEqual(["true", 2])
  // Pausing stops the reveal for good, so the card due at 5800 stays away, though 9000 ms pass in
  // all.
  press("Pause")
  press("Play")
  await advance(5000)
  expect(shownSuggestions()).toBe(2)
  // Leaving and coming back raises the activation, which mounts the stage anew with its times
  // counted from zero.
  for (const stage of ["Stage 3 of 3", "Stage 2 of 3"]) fireEvent.click(tab(stage))
  await advance(5800)
  expect(shownSuggestions()).toBe(3)
})

test("a tab that the user chooses stays, and the suggestions then show at once", async () => {
  const { advance } = showDemo()
  fireEvent.click(tab("Stage 2 of 3"))
  fireEvent.click(tab("Meeting details"))
  // Long enough for all three card times, the last at 5800, to pass without the tab moving.
  await advance(6000)
  expect(tab("Meeting details").getAttribute("aria-selected")).toBe("true")
  fireEvent.click(tab("Live call suggestions"))
  expect(shownSuggestions()).toBe(3)
})

test("with reduced motion nothing moves by itself, and every stage is complete", async () => {
  const { advance, stages } = showDemo(true)
  await advance(60_000)
  expect(stages()).toEqual([0])
  fireEvent.click(tab("Stage 2 of 3"))
  expect(shownSuggestions()).toBe(3)
  fireEvent.click(tab("Stage 3 of 3"))
  expect(screen.getByText(/have a draft ready for your review/).closest("[aria-hidden=true]")).toBeNull()
})
