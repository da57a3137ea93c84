/** Electron's IPC, as the bridge scripts use it. */
export interface BridgeMessages {
  readonly invoke: (channel: string, payload: unknown) => Promise<unknown>
  /** Returns a function that removes this one subscription. */
  readonly listen: (channel: string, listener: (payload: unknown) => void) => () => void
}
