export const logRejectionLabelled = (promise: Promise<unknown>, label: string): void => {
  promise.catch((error: unknown) => console.error(`${label} failed`, { error: String(error) }))
}

/** Every navigation starts through this, so that a refused one is logged and never an unhandled rejection. */
export const logRejection = (promise: Promise<unknown>, label = "Navigation"): void =>
  logRejectionLabelled(promise, label)
