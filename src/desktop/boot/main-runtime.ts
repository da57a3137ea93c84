import { Cause, Effect, Layer, Logger, ManagedRuntime, References } from "effect"
import type { RunFork } from "../common/run-fork.ts"
import { desktopConfig } from "../shell/desktop-config.ts"
import { consoleLogger, fileLogger } from "../shell/logging/file-logger.ts"
import { desktopMinimumLogLevel } from "../shell/logging/log-level.ts"

export const configuredLogLevel = () => desktopMinimumLogLevel(process.env["DESKTOP_LOG_LEVEL"], desktopConfig.logLevel)

const makeRuntime = () => {
  const runtime = ManagedRuntime.make(
    Layer.mergeAll(
      Logger.layer([consoleLogger, fileLogger]),
      Layer.succeed(References.MinimumLogLevel, configuredLogLevel()),
    ),
  )
  // Builds the layers now, so that the first task starts synchronously, like every later one.
  runtime.runSync(Effect.void)
  return runtime
}

const mainRuntime = makeRuntime()
let isDisposed = false

/** After the disposal, late tasks of a quit get a new runtime, so that they can still write to the log. */
const currentRuntime = () => (isDisposed ? makeRuntime() : mainRuntime)

/** Runs a task in the background and logs its failure. */
export const runMainFork: RunFork = (task) =>
  currentRuntime().runFork(
    Effect.tapCause(task, (cause) =>
      Cause.hasInterruptsOnly(cause) ? Effect.void : Effect.logError("[desktop] background task failed", cause),
    ),
  )

export const runMainPromise = <A, E>(task: Effect.Effect<A, E>): Promise<A> => currentRuntime().runPromise(task)

/** For synchronous tasks only. */
export const runMainSync = <A, E>(task: Effect.Effect<A, E>): A => currentRuntime().runSync(task)

/** Interrupts every background task except its caller, the shutdown drain, which still has to quit the app. */
export const disposeMainRuntime = Effect.suspend(() => {
  isDisposed = true
  return mainRuntime.disposeEffect
})
