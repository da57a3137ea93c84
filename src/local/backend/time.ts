export const MINUTE_MS = 60_000
export const DAY_MINUTES = 24 * 60

/** The world keeps its times in this form, so that they sort and compare as texts. */
export const isoTime = (ms: number): string => new Date(ms).toISOString()
