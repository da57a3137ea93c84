import { Effect, Fiber } from "effect"

export interface PollDaemon<E> {
  /** Ends with the result of the first tick. The later ones run in the background, even if the first one failed. */
  readonly start: Effect.Effect<void, E>
  readonly stop: Effect.Effect<void>
}

/** Waits for the interval after the end of each tick, so ticks never overlap. A tick logs its own failures. */
export const makePollDaemon = <E>(deps: {
  readonly tick: Effect.Effect<unknown, E>
  readonly intervalMs: number
}): PollDaemon<E> => {
  let tasks: ReadonlyArray<Fiber.Fiber<unknown, E>> = []
  const repetition = Effect.forever(Effect.delay(Effect.exit(deps.tick), deps.intervalMs))
  return {
    start: Effect.gen(function* () {
      const first = yield* Effect.forkDetach(deps.tick)
      tasks = [first, yield* Effect.forkDetach(Effect.andThen(Fiber.await(first), repetition))]
      yield* Fiber.join(first)
    }),
    stop: Effect.suspend(() => Fiber.interruptAll(tasks)),
  }
}
