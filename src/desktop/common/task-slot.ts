import { Effect, type Fiber } from "effect"
import type { RunFork } from "./run-fork.ts"

export interface TaskSlot<A> {
  /** Gives the task that is running, and starts this one only when none is. */
  readonly run: (task: Effect.Effect<A>) => Fiber.Fiber<A>
  /** An interrupted task goes no further than the wait that it is in, so it leaves no late result. */
  readonly interrupt: () => void
}

/** At most one background task of a kind. */
export const makeTaskSlot = <A>(runFork: RunFork): TaskSlot<A> => {
  let running: Fiber.Fiber<A> | undefined
  return {
    run: (task) => {
      if (running) return running
      // It begins in the next turn, so that the listeners that it calls find the slot taken.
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
