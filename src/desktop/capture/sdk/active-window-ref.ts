/** The SDK's id of the current call's window: the orchestrator writes it, a recording's start reads it. */
export interface ActiveWindowRef {
  readonly get: () => string | null
  readonly set: (windowId: string | null) => void
}

export const makeActiveWindowRef = (): ActiveWindowRef => {
  let current: string | null = null
  return { get: () => current, set: (windowId) => void (current = windowId) }
}
