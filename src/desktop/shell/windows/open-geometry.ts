import type { WindowState } from "#contract/shell/window-geometry.ts"
import {
  type Area,
  boundsContainPoint,
  clampBoundsToWorkArea,
  intersectionArea,
  type Point,
} from "../../common/areas.ts"
import type { DisplayProvider } from "../../platform/displays.ts"
import type { OpenGeometry } from "../../platform/main-window.ts"

export const DEFAULT_WIDTH = 1280
export const DEFAULT_HEIGHT = 800
export const MIN_WIDTH = 800
export const MIN_HEIGHT = 600

/** On Windows, a maximized or snapped window begins this far outside the work area, by its invisible border. */
const MAX_BORDER = 8

const centredOn = (area: Area): OpenGeometry => {
  const width = Math.min(DEFAULT_WIDTH, area.width)
  const height = Math.min(DEFAULT_HEIGHT, area.height)
  return {
    x: area.x + Math.round((area.width - width) / 2),
    y: area.y + Math.round((area.height - height) / 2),
    width,
    height,
    maximize: false,
    fullScreen: false,
  }
}

const startsIn = (workArea: Area, { x, y }: Point): boolean =>
  boundsContainPoint(workArea, { x, y }) || boundsContainPoint(workArea, { x: x + MAX_BORDER, y: y + MAX_BORDER })

/** If one of the two displays that a window lay across has gone, only a strip of the window may be left in view. */
const isMostlyInView = (window: Area, displays: DisplayProvider): boolean => {
  const visible = displays.getAllDisplays().reduce((sum, { workArea }) => sum + intersectionArea(window, workArea), 0)
  return visible >= (window.width * window.height) / 2
}

/** Where the window was, unless its display has gone since: then in the middle of the primary one. */
export const resolveOpenGeometry = (saved: WindowState | undefined, displays: DisplayProvider): OpenGeometry => {
  const display = saved && displays.getAllDisplays().find(({ workArea }) => startsIn(workArea, saved))
  if (!display) return centredOn(displays.getPrimaryDisplay().workArea)
  const { isFullScreen, isMaximized, x, y } = saved
  const bounds = { x, y, width: Math.max(saved.width, MIN_WIDTH), height: Math.max(saved.height, MIN_HEIGHT) }
  return {
    ...(isMostlyInView(bounds, displays) ? bounds : clampBoundsToWorkArea(bounds, display.workArea)),
    maximize: isMaximized,
    fullScreen: isFullScreen,
  }
}

/** Where to move a window that touches no display, because its own was unplugged. Undefined if it is still on one. */
export const resolveLostWindow = (window: Area, displays: DisplayProvider): Area | undefined => {
  const all = displays.getAllDisplays() // Empty for a moment while displays change.
  if (all.length === 0 || all.some(({ workArea }) => intersectionArea(window, workArea) > 0)) return undefined
  const { height, width, x, y } = centredOn(displays.getPrimaryDisplay().workArea)
  return { x, y, width, height }
}

export const toWindowState = ({ fullScreen, maximize, ...bounds }: OpenGeometry): WindowState => ({
  ...bounds,
  isMaximized: maximize,
  isFullScreen: fullScreen,
})
