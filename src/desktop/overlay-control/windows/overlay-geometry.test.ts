import { expect, it } from "vitest"
import { TOAST_SHADOW_ROOM } from "#contract/overlay/overlay-measures.ts"
import { computeToastWindowBounds, displayForBounds, displayForDrag, OVERLAY_TOAST_SIZE } from "./overlay-geometry.ts"
import { area, LEFT, PRIMARY } from "./overlay.fixture.ts"

it.each([
  ["the primary display", PRIMARY.workArea, area(1440, 25, 480, 312)],
  ["negative coordinates", LEFT.workArea, area(-480, -200, 480, 312)],
  ["a work area smaller than the window", area(10, 20, 300, 200), area(10, 20, 480, 312)],
])("puts the toast window into the top right corner of %s", (_name, workArea, expected) => {
  const display = { bounds: workArea, workArea }
  expect(computeToastWindowBounds(display, OVERLAY_TOAST_SIZE, 16, TOAST_SHADOW_ROOM)).toEqual(expected)
})

it.each([
  ["the one it overlaps most", area(-60, 100, 100, 100), LEFT],
  ["the first of two that it overlaps alike", area(-50, 100, 100, 100), PRIMARY],
  ["the one it touches, however near the other's centre", area(-95, 900, 100, 100), PRIMARY],
  ["the nearest when it touches none", area(-3000, 0, 100, 100), LEFT],
])("assigns a rectangle to the display: %s", (_name, bounds, expected) => {
  expect(displayForBounds([PRIMARY, LEFT], bounds)).toBe(expected)
})

it.each([
  ["under the cursor", { x: -1, y: 100 }, LEFT],
  ["under the cursor, whose right edge is the next one's", { x: 0, y: 100 }, PRIMARY],
  ["of the window when the cursor is on none", { x: -500, y: 900 }, PRIMARY],
])("drags onto the display %s", (_name, cursor, expected) => {
  expect(displayForDrag([LEFT, PRIMARY], area(-10, 100, 100, 100), cursor)).toBe(expected)
})
