import { TOAST_CARD_AREA } from "#contract/overlay/overlay-measures.ts"
import {
  type Area,
  bottomOf,
  boundsContainPoint,
  centerOf,
  clamp,
  clampBoundsToWorkArea,
  intersectionArea,
  type Point,
  rightOf,
} from "../../common/areas.ts"
import type { Display } from "../../platform/displays.ts"

export interface Size {
  readonly width: number
  readonly height: number
}

interface Insets {
  readonly top: number
  readonly right: number
  readonly bottom: number
  readonly left: number
}

export const OVERLAY_TOAST_SIZE: Size = TOAST_CARD_AREA
/** The distance between overlay windows and the edge of the work area. */
export const OVERLAY_MARGIN = 16

const againstRightEdge = (workArea: Area, { width }: Size, margin: number): number =>
  Math.max(workArea.x, rightOf(workArea) - width - margin)

const computeTopRightBounds = ({ workArea }: Display, size: Size, margin: number): Area => ({
  x: againstRightEdge(workArea, size, margin),
  y: workArea.y + margin,
  ...size,
})

export const computeToastWindowBounds = (display: Display, cardSize: Size, margin: number, room: Insets): Area => {
  const card = computeTopRightBounds(display, cardSize, margin)
  const grown = {
    x: card.x - room.left,
    y: card.y - room.top,
    width: room.left + card.width + room.right,
    height: room.top + card.height + room.bottom,
  }
  return clampBoundsToWorkArea(grown, display.workArea)
}

export const computeRightCenterBounds = ({ workArea }: Display, size: Size, margin: number): Area => {
  const centredY = workArea.y + Math.round((workArea.height - size.height) / 2)
  return {
    x: againstRightEdge(workArea, size, margin),
    y: clamp(centredY, workArea.y, bottomOf(workArea) - size.height),
    ...size,
  }
}

const workAreaCenterDistance = (bounds: Area, workArea: Area): number => {
  const from = centerOf(bounds)
  const to = centerOf(workArea)
  return Math.hypot(from.x - to.x, from.y - to.y)
}

/** The display with the most overlap; the nearest one when the rectangle touches none. Ties keep the earlier display. */
export const displayForBounds = (displays: ReadonlyArray<Display>, bounds: Area): Display => {
  if (displays.length === 0) throw new Error("displayForBounds: no displays available")
  const candidates = displays.map((display) => ({
    display,
    overlap: intersectionArea(bounds, display.workArea),
    distance: workAreaCenterDistance(bounds, display.workArea),
  }))
  return candidates.reduce((best, next) =>
    next.overlap > best.overlap || (best.overlap === 0 && next.distance < best.distance) ? next : best,
  ).display
}

/** Prefers the display under the cursor, because a window that is kept inside its display couldn't leave it. */
export const displayForDrag = (displays: ReadonlyArray<Display>, bounds: Area, cursor: Point): Display =>
  displays.find((display) => boundsContainPoint(display.bounds, cursor)) ?? displayForBounds(displays, bounds)
