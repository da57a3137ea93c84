import type { Effect, Fiber } from "effect"

/**
 * Runs a task in the background and logs its failure: `runMainFork` in the app, the test runtime's `runFork` in tests.
 */
export type RunFork = <A, E>(task: Effect.Effect<A, E>) => Fiber.Fiber<A, E>
