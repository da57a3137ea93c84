/** The side of the panel on which its handle sits: "leading" is the left one. */
export type ResizeEdge = "leading" | "trailing"

export interface WidthLimits {
  readonly minWidth: number
  readonly maxViewportFraction: number
  /** A temporary minimum width, which overrides every upper limit. */
  readonly floorWidth?: number | undefined
  /** The width that is reserved for the rest of the window. */
  readonly reserveWidth?: number | undefined
}

export interface WidthBounds {
  readonly floor: number
  readonly max: number
}

const KEY_STEP = 16
const KEY_STEP_LARGE = 64

export const widthBounds = (
  { minWidth, maxViewportFraction, floorWidth = minWidth, reserveWidth = 0 }: WidthLimits,
  windowWidth: number,
): WidthBounds => {
  const room = Math.floor(Math.min(windowWidth * maxViewportFraction, windowWidth - reserveWidth))
  return { floor: floorWidth, max: Math.max(floorWidth, minWidth, room) }
}

export const clampWidth = (width: number, { floor, max }: WidthBounds): number =>
  Math.min(max, Math.max(floor, Math.round(width)))

/** How much wider a panel gets when its handle moves this far to the right. */
export const growthFor = (edge: ResizeEdge, travel: number): number => (edge === "leading" ? -travel : travel)

/** The width after a key press, or null for a key that doesn't resize. */
export const widthForKey = (
  { key, shiftKey }: Pick<KeyboardEvent, "key" | "shiftKey">,
  width: number,
  edge: ResizeEdge,
  bounds: WidthBounds,
): number | null => {
  const step = shiftKey ? KEY_STEP_LARGE : KEY_STEP
  switch (key) {
    case "ArrowLeft":
    case "ArrowUp":
      return clampWidth(width + growthFor(edge, -step), bounds)
    case "ArrowRight":
    case "ArrowDown":
      return clampWidth(width + growthFor(edge, step), bounds)
    case "Home":
      return bounds.floor
    case "End":
      return bounds.max
    default:
      return null
  }
}
