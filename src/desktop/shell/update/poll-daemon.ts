import { Effect, Fiber } from "effect"

export interface PollDaemon<E> {
  /** Ends as the first tick does; the later ones follow in the background, also when the first failed. */
  readonly start: Effect.Effect<void, E>
  readonly stop: Effect.Effect<void>
}

/** Waits the interval after each tick has ended, so a slow tick never meets the next. A tick logs its own failures. */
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
