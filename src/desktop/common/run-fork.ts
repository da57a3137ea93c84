import type { Effect, Fiber } from "effect"

/** Starts a task that nobody waits for and logs its failure: `runMainFork` in the app, the test's runtime in a test. */
export type RunFork = <A, E>(task: Effect.Effect<A, E>) => Fiber.Fiber<A, E>
