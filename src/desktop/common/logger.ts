import { Effect } from "effect"
import type { RunFork } from "./run-fork.ts"

type Log = (message: string, annotations?: Record<string, unknown>) => void

export type Logger = Readonly<Record<"info" | "warn" | "error", Log>>

/** The log for plain functions, which have no task to write it from. */
export const makeLogger = (runFork: RunFork): Logger => {
  const through =
    (log: (message: string) => Effect.Effect<void>): Log =>
    (message, annotations = {}) =>
      void runFork(Effect.annotateLogs(log(message), annotations))
  return { info: through(Effect.logInfo), warn: through(Effect.logWarning), error: through(Effect.logError) }
}
