import { Cause, Effect, type Fiber, Logger, ManagedRuntime } from "effect"

const makeRuntime = () => ManagedRuntime.make(Logger.layer([Logger.consoleLogFmt]))

/** The runtime on which every background task of the main process runs. */
let mainRuntime = makeRuntime()

/** Starts a task that nobody waits for; its failure is logged. */
export const runMainFork = <A, E>(task: Effect.Effect<A, E>): Fiber.Fiber<A, E> =>
  mainRuntime.runFork(
    Effect.tapCause(task, (cause) =>
      Cause.hasInterruptsOnly(cause) ? Effect.void : Effect.logError("[desktop] background task failed", cause),
    ),
  )

/** Ends every background task but the one that asks for it. What still comes later gets a fresh runtime. */
export const disposeMainRuntime = Effect.suspend(() => {
  const ending = mainRuntime
  mainRuntime = makeRuntime()
  return ending.disposeEffect
})
