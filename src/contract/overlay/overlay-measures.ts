/**
 * Shared by the main process, which sizes the overlay windows, and the overlay page, which fills them. In CSS pixels.
 */
export const PILL_MIN_WIDTH = 44
export const PILL_LABEL_THRESHOLD = 180

/** Whether the upright pill is wide enough for its labels. */
export type PillPresentation = "collapsed" | "expanded"

export const presentationForWidth = (width: number): PillPresentation =>
  width >= PILL_LABEL_THRESHOLD ? "expanded" : "collapsed"

/** The upright pill's rows, from the top; there are two prompts. */
export const PILL_ROW_HEIGHT = {
  collapsed: { avatar: 24, waveform: 14, prompt: 24, stop: 24 },
  expanded: { avatar: 32, waveform: 32, prompt: 32, stop: 32 },
} as const
export const PILL_GAP_PX = 12
export const PILL_PADDING_Y_PX = 10

export const REDESIGNED_PILL_ROW_HEIGHT = 44

/** The maximum size of a toast's card. */
export const TOAST_CARD_AREA = { width: 440, height: 264 } as const
/** Transparent space around the toast's card, for its shadow. */
export const TOAST_SHADOW_ROOM = { top: 16, right: 16, bottom: 32, left: 24 } as const

// A dismissed window is destroyed once its page has played the exit.
export const PILL_EXIT_DURATION_MS = 200
export const TOAST_EXIT_DURATION_MS = 250
