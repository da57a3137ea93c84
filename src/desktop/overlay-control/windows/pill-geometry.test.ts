import { expect, it } from "vitest"
import { area, LEFT, PRIMARY } from "./overlay.fixture.ts"
import { applyResizeDelta, fitResizeToWorkArea, panelHeightForWorkArea, resolvePillBounds } from "./pill-geometry.ts"

it.each([
  ["nothing stored", "legacy", null, area(1860, 460, 44, 180)],
  ["nothing stored", "row", null, area(1632, 528, 272, 44)],
  ["the widest collapsed width", "legacy", { x: 5, y: 50, width: 179 }, area(5, 50, 179, 180)],
  ["the narrowest expanded width", "legacy", { x: 5, y: 50, width: 180 }, area(5, 50, 180, 230)],
  ["the widest width", "legacy", { x: 5, y: 50, width: 280 }, area(5, 50, 280, 230)],
  ["the row's width", "legacy", { x: 5, y: 50, width: 272 }, area(5, 50, 44, 180)],
  ["a panel's width", "legacy", { x: 5, y: 50, width: 281 }, area(5, 50, 44, 180)],
  ["a fraction of a pixel", "legacy", { x: -0.4, y: 50.5, width: null }, area(0, 51, 44, 180)],
  ["any width", "row", { x: 5, y: 50, width: 100 }, area(5, 50, 272, 44)],
  ["a place on the other display", "legacy", { x: -900, y: -150, width: null }, area(-900, -150, 44, 180)],
  ["a place on a display that is gone", "legacy", { x: 3000, y: 2000, width: null }, area(1876, 895, 44, 180)],
] as const)("with %s places a new %s pill", (_name, layout, persisted, expected) => {
  const displays = [PRIMARY, LEFT]
  expect(resolvePillBounds({ persisted, layout, displays, primary: PRIMARY, margin: 16 })).toEqual(expected)
})

it.each([
  ["right", 20, { x: 100, width: 280 }],
  ["left", -20, { x: 90, width: 280 }],
  ["left", 500, { x: 326, width: 44 }],
] as const)("resizes at the %s edge by %d and keeps the other side", (edge, dx, expected) => {
  expect(applyResizeDelta({ x: 100, width: 270, dx, edge })).toEqual(expected)
})

it("keeps the minimum width in a work area that is narrower still", () => {
  const workArea = area(10, 0, 30, 500)
  expect(fitResizeToWorkArea(area(25, 0, 200, 230), [{ bounds: workArea, workArea }])).toEqual(area(10, 0, 44, 180))
})

it.each([
  [null, 1000, 560],
  [900, 600, 548],
  [100, 1000, 240],
  [null, 250, 240],
])("fits a panel height of %s into %d", (height, available, expected) => {
  expect(panelHeightForWorkArea(height, available)).toBe(expected)
})
