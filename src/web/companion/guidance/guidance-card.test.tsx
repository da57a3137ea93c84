// @vitest-environment happy-dom
import { screen } from "@testing-library/react"
import { expect, test } from "vitest"
import { renderPage } from "#testing/render-app.tsx"
import { stopClock } from "#testing/time.ts"
import { GuidanceCard } from "./guidance-card.tsx"
import { relativeTimeText } from "./use-relative-time.ts"

test.each([
  [-60, "Just now"],
  [44, "Just now"],
  [45, "1 minute ago"],
  [90, "2 minutes ago"],
  [59 * 60 + 40, "1 hour ago"],
  [30 * 3600, "30 hours ago"],
  [NaN, ""],
])("%d seconds ago reads %j", (seconds, text) => {
  expect(relativeTimeText(new Date(-seconds * 1000), 0)).toBe(text)
})

test("a card ages while it is shown", async () => {
  const pass = stopClock()
  await renderPage(<GuidanceCard eyebrow="Question" timestamp={new Date()} />)
  await pass(60_000)
  expect(screen.queryByText("1 minute ago")).not.toBeNull()
})

const act = () => {}
const copy = { isCopied: false, onCopy: act }

test.each([
  ["streaming", { isStreaming: true, copy, onTellMeMore: act }, []],
  ["streaming and can be stopped", { isStreaming: true, copy, onCancel: act }, ["Stop generating"]],
  ["finished", { copy, onCancel: act, onTellMeMore: act }, ["Tell me more", "Copy message"]],
])("the buttons of a card that is %s", async (_, props, names) => {
  await renderPage(<GuidanceCard eyebrow="Question" timestamp="" {...props} />)
  expect(
    screen.queryAllByRole("button").map((button) => button.getAttribute("aria-label") ?? button.textContent),
  ).toEqual(names)
})
