import { box, disc, type Layer, stroke } from "./icon-drawing.ts"

/** Small icons are drawn in points of a 16 × 16 icon. */
export const SMALL_SIZE = 16

/** Moves an edge to the nearest whole pixel of a picture with this side: a blurred edge shows at this size. */
export const toPixel = (side: number, edge: number): number =>
  (Math.round((edge * side) / SMALL_SIZE) * SMALL_SIZE) / side

/** The logo at two thirds of its size. */
export const smallMark = (side: number, foreground: string, primary: string, inset = 0): ReadonlyArray<Layer> => {
  const bottom = toPixel(side, 12)
  const width = toPixel(side, 2)
  const y = bottom - width / 2
  return [
    [stroke(2 + inset, y, 14 - inset, y, width), foreground],
    [disc(10.5, 6.5, 2.55), primary],
  ]
}

/** Windows uses one file for light and dark taskbars, so that version of the logo has a background. */
export const smallWindowsMark = (side: number): ReadonlyArray<Layer> => [
  [box(0, 0, 16, 16, 3), "#161316"],
  ...smallMark(side, "#f4f0f4", "#c8f135", 1),
]
