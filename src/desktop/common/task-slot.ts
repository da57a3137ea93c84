import { Effect, type Fiber } from "effect"
import type { RunFork } from "./run-fork.ts"

export interface TaskSlot<A> {
  /** Returns the running task if there is one, and otherwise starts this one. */
  readonly run: (task: Effect.Effect<A>) => Fiber.Fiber<A>
  /** An interrupted task ends at the operation that it is waiting for, so it can't produce a late result. */
  readonly interrupt: () => void
}

/** At most one background task of a kind. */
export const makeTaskSlot = <A>(runFork: RunFork): TaskSlot<A> => {
  let running: Fiber.Fiber<A> | undefined
  return {
    run: (task) => {
      if (running) return running
      // Starts after `running` is set, so that a listener that the task calls can't start a second one.
      const fiber = runFork(Effect.andThen(Effect.yieldNow, task))
      running = fiber
      fiber.addObserver(() => {
        if (running === fiber) running = undefined
      })
      return fiber
    },
    interrupt: () => {
      const ending = running
      running = undefined
      ending?.interruptUnsafe()
    },
  }
}
