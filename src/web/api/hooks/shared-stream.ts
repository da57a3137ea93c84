import { RegistryContext } from "@effect/atom-react"
import { Atom, type AtomRegistry } from "effect/reactivity"
import { use, useEffect, useEffectEvent } from "react"
import { followStream, type StreamHandlers, type StreamSource } from "../streams/follow-stream.ts"

export type SharedStream<Event> = Atom.Atom<{ readonly listen: (handlers: StreamHandlers<Event>) => () => void }>

/**
 * One connection for all listeners: it opens with the first and closes with the last. The `own` handlers run once per
 * event, whatever the number of listeners: use them for logging or invalidation. For a stream per id, wrap it in
 * `Atom.family`. Once the stream has ended for good, the next listener opens it again.
 */
export const sharedStream = <Event>(
  source: StreamSource<Event>,
  own: StreamHandlers<Event> = {},
): SharedStream<Event> =>
  Atom.make((get) => {
    const listeners = new Set([own])
    const notify = (call: (listener: StreamHandlers<Event>) => void) => [...listeners].forEach(call)
    let isFollowing = false
    const follow = () => {
      isFollowing = true
      get.addFinalizer(
        followStream(source, {
          onEvent: (event) => notify(({ onEvent }) => onEvent?.(event)),
          onOpen: (isReopen) => notify(({ onOpen }) => onOpen?.(isReopen)),
          onDrop: (failure) => notify(({ onDrop }) => onDrop?.(failure)),
          onEnd: (failure) => {
            isFollowing = false
            notify(({ onEnd }) => onEnd?.(failure))
          },
        }),
      )
    }
    return {
      listen: (handlers: StreamHandlers<Event>) => {
        listeners.add(handlers)
        if (!isFollowing) follow()
        return () => void listeners.delete(handlers)
      },
    }
  })

/**
 * Listens outside a component until the returned function is called. A listener only gets later events: state that is
 * built from the events that a stream replays belongs in an atom that listens, and that all views read.
 */
export const listenTo = <Event>(
  registry: AtomRegistry.AtomRegistry,
  stream: SharedStream<Event>,
  handlers: StreamHandlers<Event>,
): (() => void) => {
  const unmount = registry.mount(stream)
  const stopListening = registry.get(stream).listen(handlers)
  return () => {
    stopListening()
    unmount()
  }
}

/** The one way for a view to follow a stream. The handlers may change between renders; null follows nothing. */
export const useStream = <Event>(stream: SharedStream<Event> | null, handlers: StreamHandlers<Event>): void => {
  const registry = use(RegistryContext)
  const latest = useEffectEvent(() => handlers)
  useEffect(() => {
    if (!stream) return
    return listenTo(registry, stream, {
      onEvent: (event) => latest().onEvent?.(event),
      onOpen: (isReopen) => latest().onOpen?.(isReopen),
      onDrop: (failure) => latest().onDrop?.(failure),
      onEnd: (failure) => latest().onEnd?.(failure),
    })
  }, [registry, stream])
}
