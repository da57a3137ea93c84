import { logError, logInfo, logWarning } from "./log-lines.ts"
import type { RunFork } from "./run-fork.ts"

type Log = (...line: Parameters<typeof logInfo>) => void

export type Logger = Readonly<Record<"info" | "warn" | "error", Log>>

/** Logging for plain functions, outside any Effect. */
export const makeLogger = (runFork: RunFork): Logger => {
  const through =
    (log: typeof logInfo): Log =>
    (message, annotations) =>
      void runFork(log(message, annotations))
  return { info: through(logInfo), warn: through(logWarning), error: through(logError) }
}
