export type Cancel = () => void

/** Starts a timer. Services take these as arguments, so that a test decides how time passes. */
export type Schedule = (callback: () => void, ms: number) => Cancel

export const scheduleTimeout: Schedule = (callback, ms) => {
  const timer = setTimeout(callback, ms)
  return () => clearTimeout(timer)
}

export const scheduleInterval: Schedule = (callback, ms) => {
  const timer = setInterval(callback, ms)
  return () => clearInterval(timer)
}
