import { Cause, Effect, Layer, Logger, ManagedRuntime, References } from "effect"
import { consoleLogger, fileLogger } from "../shell/logging/file-logger.ts"
import { desktopMinimumLogLevel } from "../shell/logging/log-level.ts"
import { desktopConfig } from "../shell/desktop-config.ts"
import type { RunFork } from "./run-fork.ts"

export const configuredLogLevel = () => desktopMinimumLogLevel(process.env["DESKTOP_LOG_LEVEL"], desktopConfig.logLevel)

const makeRuntime = () => {
  const runtime = ManagedRuntime.make(
    Layer.mergeAll(
      Logger.layer([consoleLogger, fileLogger]),
      Layer.succeed(References.MinimumLogLevel, configuredLogLevel()),
    ),
  )
  runtime.runSync(Effect.void) // Builds it now, so that the first real task runs at once like every later one.
  return runtime
}

const mainRuntime = makeRuntime()
let isDisposed = false

/** What still runs in the last moments of a quit gets a runtime of its own, and so still reaches the log. */
const currentRuntime = () => (isDisposed ? makeRuntime() : mainRuntime)

/** Starts a task that nobody waits for; its failure is logged. */
export const runMainFork: RunFork = (task) =>
  currentRuntime().runFork(
    Effect.tapCause(task, (cause) =>
      Cause.hasInterruptsOnly(cause) ? Effect.void : Effect.logError("[desktop] background task failed", cause),
    ),
  )

export const runMainPromise = <A, E>(task: Effect.Effect<A, E>): Promise<A> => currentRuntime().runPromise(task)

/** For a task that never waits. */
export const runMainSync = <A, E>(task: Effect.Effect<A, E>): A => currentRuntime().runSync(task)

/** Ends every background task but the one that asks for it: the drain, which has yet to quit the app. */
export const disposeMainRuntime = Effect.suspend(() => {
  isDisposed = true
  return mainRuntime.disposeEffect
})
