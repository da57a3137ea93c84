/** The window of the call that is to be recorded. It may be replaced while a recording starts. */
export interface ActiveWindowRef {
  readonly get: () => string | null
  readonly set: (windowId: string | null) => void
  readonly follow: (read: () => string | null) => void
}

export const makeActiveWindowRef = (): ActiveWindowRef => {
  let read: () => string | null = () => null
  return {
    get: () => read(),
    set: (windowId) => void (read = () => windowId),
    follow: (source) => void (read = source),
  }
}
