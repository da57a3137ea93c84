// @vitest-environment happy-dom
import { expect, test } from "vitest"
import { configurePage } from "#testing/page.ts"
import { joinThresholdMinutes } from "./runtime-configuration.ts"

test.each([
  ["5", 5],
  ["0", 0],
  ["", 0],
  ["-1", 2],
  ["soon", 2],
  [undefined, 2],
])("a join threshold of %j means %i minutes", (text, minutes) => {
  configurePage(text === undefined ? {} : { JOIN_THRESHOLD_MINUTES: text })
  expect(joinThresholdMinutes()).toBe(minutes)
})
