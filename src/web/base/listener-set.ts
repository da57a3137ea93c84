export interface ListenerSet<A> {
  /** Returns the function that removes the listener. */
  readonly add: (listener: (value: A) => void) => () => void
  /** Calls the listeners that are registered when it starts, in the order in which they were added. */
  readonly emit: (value: A) => void
}

export const makeListenerSet = <A = void>(): ListenerSet<A> => {
  const listeners = new Set<(value: A) => void>()
  return {
    add: (listener) => {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    emit: (value) => {
      for (const listener of [...listeners]) listener(value)
    },
  }
}
