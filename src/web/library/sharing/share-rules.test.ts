/*
 * Checks the wording of link activity at its turning points: none, one, several, and several with
 * current readers.
 */
import { expect, test } from "vitest"
import { linkActivityText } from "./share-rules.ts"

test.for([
  [0, 3, "Not opened yet"],
  [1, 1, "Opened once"],
  [2, 0, "Opened 2 times"],
  [1234, 2, `Opened ${(1234).toLocaleString()} times · 2 reading now`],
] as const)("%i opens with %i readers", ([opens, readingNow, text]) => {
  expect(linkActivityText({ opens, readingNow })).toBe(text)
})
