export const logRejectionLabelled = (promise: Promise<unknown>, label: string): void => {
  promise.catch((error: unknown) => console.error(`${label} failed`, { error: String(error) }))
}

/** Wraps every navigation, so that a failure is logged instead of becoming an unhandled rejection. */
export const logRejection = (promise: Promise<unknown>, label = "Navigation"): void =>
  logRejectionLabelled(promise, label)
