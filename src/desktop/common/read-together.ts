import { Effect, Fiber } from "effect"

/** Everyone who asks before the request has been sent shares it. A later one is new: a save may have come between. */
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
