export type Unsubscribe = () => void

export interface ListenerRegistry<T> {
  readonly add: (listener: (value: T) => void) => Unsubscribe
  /** Calls the listeners present when it starts, in their order. One that throws ends the emission. */
  readonly emit: (value: T) => void
}

/** The listeners to which a long-lived service publishes its events. */
export const makeListenerRegistry = <T = void>(): ListenerRegistry<T> => {
  const listeners = new Set<(value: T) => void>()
  return {
    add: (listener) => {
      listeners.add(listener)
      let subscribed = true
      return () => {
        if (subscribed) listeners.delete(listener)
        subscribed = false
      }
    },
    emit: (value) => {
      for (const listener of [...listeners]) listener(value)
    },
  }
}
