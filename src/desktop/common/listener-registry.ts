export interface ListenerRegistry<A> {
  /** Adds a listener, once, and returns what removes it. */
  readonly add: (listener: (value: A) => void) => () => void
  readonly emit: (value: A) => void
}

/** The set of listeners through which a service publishes. They are called in the order in which they were added. */
export const makeListenerRegistry = <A>(): ListenerRegistry<A> => {
  const listeners = new Set<(value: A) => void>()
  return {
    add: (listener) => {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    // A copy: who is added or removed while this runs counts from the next value on.
    emit: (value) => {
      for (const listener of [...listeners]) listener(value)
    },
  }
}
