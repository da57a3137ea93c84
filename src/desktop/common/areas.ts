// Screen coordinates may be fractional, and are negative left of or above the primary display.

export interface Point {
  readonly x: number
  readonly y: number
}

export interface Area extends Point {
  readonly width: number
  readonly height: number
}

export const rightOf = ({ width, x }: Area): number => x + width
export const bottomOf = ({ height, y }: Area): number => y + height
export const centerOf = ({ height, width, x, y }: Area): Point => ({ x: x + width / 2, y: y + height / 2 })

/** If `highest` is below `lowest`, the result is `lowest`. */
export const clamp = (value: number, lowest: number, highest: number): number =>
  Math.max(lowest, Math.min(value, highest))

export const boundsContainPoint = (bounds: Area, { x, y }: Point): boolean =>
  x >= bounds.x && x < rightOf(bounds) && y >= bounds.y && y < bottomOf(bounds)

/** A rectangle larger than the work area starts at its top left and overhangs on the other side. */
export const clampBoundsToWorkArea = (bounds: Area, workArea: Area): Area => ({
  ...bounds,
  x: clamp(bounds.x, workArea.x, rightOf(workArea) - bounds.width),
  y: clamp(bounds.y, workArea.y, bottomOf(workArea) - bounds.height),
})

/** The size of the part that both cover. */
export const intersectionArea = (one: Area, other: Area): number =>
  Math.max(0, Math.min(rightOf(one), rightOf(other)) - Math.max(one.x, other.x)) *
  Math.max(0, Math.min(bottomOf(one), bottomOf(other)) - Math.max(one.y, other.y))

export const sameBounds = (one: Area, other: Area): boolean =>
  one.x === other.x && one.y === other.y && one.width === other.width && one.height === other.height
