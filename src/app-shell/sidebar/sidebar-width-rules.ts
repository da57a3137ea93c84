import { StoredNumber, storedValue } from "#web/base/storage/persisted-atom.ts"

export const SIDEBAR_DEFAULT_WIDTH = 280
export const SIDEBAR_MIN_WIDTH = 220
export const SIDEBAR_MAX_WIDTH = 400
export const SIDEBAR_COLLAPSED_WIDTH = 64
export const SIDEBAR_MAX_VIEWPORT_FRACTION = 0.35
export const SIDEBAR_SNAP_DISTANCE = 8
export const SIDEBAR_KEY_STEP = 16
export const SIDEBAR_KEY_STEP_LARGE = 64
export const SIDEBAR_CLICK_SLOP = 1

const storedWidth = storedValue({ key: "app-shell:sidebar-width", schema: StoredNumber, owner: "sidebar width" })

const within = (width: number, max: number): number => Math.min(max, Math.max(SIDEBAR_MIN_WIDTH, width))

export const sidebarMaxWidth = (): number =>
  within(Math.floor(window.innerWidth * SIDEBAR_MAX_VIEWPORT_FRACTION), SIDEBAR_MAX_WIDTH)

export const clampSidebarWidth = (width: number): number => within(width, sidebarMaxWidth())

/**
 * Fits a requested width to the limits and the window. It snaps to the default, which is otherwise hard to hit again.
 */
export const snapSidebarWidth = (wanted: number): number => {
  const rounded = Math.round(wanted)
  const clamped = clampSidebarWidth(rounded)
  const isNearDefault = clamped === rounded && Math.abs(clamped - SIDEBAR_DEFAULT_WIDTH) <= SIDEBAR_SNAP_DISTANCE
  return isNearDefault && SIDEBAR_DEFAULT_WIDTH <= sidebarMaxWidth() ? SIDEBAR_DEFAULT_WIDTH : clamped
}

/** The width after a key press, or null for a key that doesn't resize. */
export const sidebarWidthForKey = (
  { key, shiftKey }: Pick<KeyboardEvent, "key" | "shiftKey">,
  width: number,
): number | null => {
  const step = shiftKey ? SIDEBAR_KEY_STEP_LARGE : SIDEBAR_KEY_STEP
  if (key === "ArrowLeft") return width - step
  if (key === "ArrowRight") return width + step
  if (key === "Home") return SIDEBAR_MIN_WIDTH
  return key === "End" ? SIDEBAR_MAX_WIDTH : null
}

/** Not limited by the window's size, so that the chosen width returns when a small window grows again. */
export const readStoredSidebarWidth = (): number =>
  within(storedWidth.read() ?? SIDEBAR_DEFAULT_WIDTH, SIDEBAR_MAX_WIDTH)

/** Returns whether the width could be stored. */
export const storeSidebarWidth = (width: number): boolean => storedWidth.write(width)
