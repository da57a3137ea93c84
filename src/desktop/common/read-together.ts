import { Effect, Fiber } from "effect"

/** Callers share a request until it is sent. Later callers get a new one: a save may have come in between. */
export const readTogether = <A, E>(read: () => Effect.Effect<A, E>): Effect.Effect<A, E> => {
  let unsent: Fiber.Fiber<A, E> | undefined
  const send = Effect.suspend(() => {
    unsent = undefined
    return read()
  })
  return Effect.suspend(() =>
    unsent ? Fiber.join(unsent) : Effect.flatMap(Effect.forkDetach(send), (fiber) => Fiber.join((unsent = fiber))),
  )
}
