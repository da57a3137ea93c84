import { expect, it } from "vitest"
import { drawLiveDot, LIVE_DOT_SIZE } from "./live-dot-bitmap.ts"

const BLUE = [232, 114, 27, 255]
const CLEAR = [0, 0, 0, 0]

it.each([
  ["live-dot", 15, BLUE],
  ["live-dot", 26, [113, 55, 13, 124]],
  ["live-dot", 27, CLEAR],
  ["live-dot-hollow", 15, CLEAR],
  ["live-dot-hollow", 23, [120, 59, 14, 132]],
  ["live-dot-hollow", 24, BLUE],
] as const)("draws the %s at column %d, blue first and multiplied by its opacity", (dot, x, expected) => {
  const at = (15 * LIVE_DOT_SIZE + x) * 4
  expect([...drawLiveDot(dot).subarray(at, at + 4)]).toEqual(expected)
})
