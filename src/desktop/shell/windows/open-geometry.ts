import type { WindowState } from "#contract/shell/window-geometry.ts"
import type { Area, DisplayProvider, Point } from "../../platform/displays.ts"
import type { OpenGeometry } from "../../platform/main-window.ts"

export const DEFAULT_WIDTH = 1280
export const DEFAULT_HEIGHT = 800
export const MIN_WIDTH = 800
export const MIN_HEIGHT = 600

/** On Windows, a maximized or snapped window begins this far outside the work area, by its invisible border. */
const MAX_BORDER = 8

const contains = (area: Area, { x, y }: Point): boolean =>
  x >= area.x && x < area.x + area.width && y >= area.y && y < area.y + area.height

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
  contains(workArea, { x, y }) || contains(workArea, { x: x + MAX_BORDER, y: y + MAX_BORDER })

const overlap = (start: number, length: number, otherStart: number, otherLength: number): number =>
  Math.max(0, Math.min(start + length, otherStart + otherLength) - Math.max(start, otherStart))

const sharedArea = (one: Area, other: Area): number =>
  overlap(one.x, one.width, other.x, other.width) * overlap(one.y, one.height, other.y, other.height)

/** If one of the two displays that a window lay across has gone, only a strip of the window may be left in view. */
const isMostlyInView = (window: Area, displays: DisplayProvider): boolean => {
  const visible = displays.getAllDisplays().reduce((sum, { workArea }) => sum + sharedArea(window, workArea), 0)
  return visible >= (window.width * window.height) / 2
}

const movedInto = (area: Area, { height, width, x, y }: Area): Area => ({
  x: Math.max(area.x, Math.min(x, area.x + area.width - width)),
  y: Math.max(area.y, Math.min(y, area.y + area.height - height)),
  width,
  height,
})

/** Where the window was, unless its display has gone since: then in the middle of the primary one. */
export const resolveOpenGeometry = (saved: WindowState | undefined, displays: DisplayProvider): OpenGeometry => {
  const display = saved && displays.getAllDisplays().find(({ workArea }) => startsIn(workArea, saved))
  if (!display) return centredOn(displays.getPrimaryDisplay().workArea)
  const { isFullScreen, isMaximized, x, y } = saved
  const bounds = { x, y, width: Math.max(saved.width, MIN_WIDTH), height: Math.max(saved.height, MIN_HEIGHT) }
  return {
    ...(isMostlyInView(bounds, displays) ? bounds : movedInto(display.workArea, bounds)),
    maximize: isMaximized,
    fullScreen: isFullScreen,
  }
}

/** Where to move a window that touches no display, because its own was unplugged. Undefined if it is still on one. */
export const resolveLostWindow = (window: Area, displays: DisplayProvider): Area | undefined => {
  const all = displays.getAllDisplays() // Empty for a moment while displays change.
  if (all.length === 0 || all.some(({ workArea }) => sharedArea(window, workArea) > 0)) return undefined
  const { height, width, x, y } = centredOn(displays.getPrimaryDisplay().workArea)
  return { x, y, width, height }
}

export const toWindowState = ({ fullScreen, maximize, ...bounds }: OpenGeometry): WindowState => ({
  ...bounds,
  isMaximized: maximize,
  isFullScreen: fullScreen,
})
