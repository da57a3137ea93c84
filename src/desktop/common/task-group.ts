import { Effect, Fiber } from "effect"
import type { RunFork } from "./run-fork.ts"

/** Background tasks that are interrupted together. */
export interface TaskGroup {
  readonly start: (task: Effect.Effect<unknown>) => void
  readonly isRunning: () => boolean
  /** Waits for the tasks that are running when it starts. */
  readonly settled: Effect.Effect<void>
  /** Doesn't wait for their finalizers, because a task that is slow to stop must not delay the caller. */
  readonly interrupt: () => void
}

export const makeTaskGroup = (runFork: RunFork): TaskGroup => {
  const fibers = new Set<Fiber.Fiber<unknown>>()
  return {
    start: (task) => {
      const fiber = runFork(task)
      fibers.add(fiber)
      fiber.addObserver(() => fibers.delete(fiber))
    },
    isRunning: () => fibers.size > 0,
    settled: Effect.suspend(() => Effect.asVoid(Fiber.awaitAll([...fibers]))),
    interrupt: () => {
      const running = [...fibers]
      fibers.clear()
      for (const fiber of running) fiber.interruptUnsafe()
    },
  }
}
