import type { LogFileSink } from "../logging/log-file-sink.ts"
import { formatLogLine } from "../logging/log-line.ts"
import { redactCredentials } from "../logging/redaction.ts"

export interface CrashGuardDependencies {
  readonly sink: Pick<LogFileSink, "write">
  readonly now: () => number
  readonly rethrow: (value: unknown) => void
}

const describeCrash = (value: unknown): string => {
  try {
    return value instanceof Error ? `${value.name}: ${value.message}\n${value.stack ?? ""}` : String(value)
  } catch {
    return "<undescribable crash value>"
  }
}

/**
 * Node prints the error that ends the process, with all of its fields, directly to standard error, where no mask
 * applies. So this throws a masked copy instead.
 */
export const rethrowMasked = (value: unknown): never => {
  const masked = new Error("rethrown by the crash guard")
  masked.stack = redactCredentials(describeCrash(value))
  throw masked
}

/** Goes straight to the sink: the runtime may be what has failed, and no minimum level may hide a crash. */
const writeFatalLine = ({ now, sink }: CrashGuardDependencies, label: string, detail: string) => {
  try {
    sink.write(
      formatLogLine({ date: new Date(now()), logLevel: "Fatal", message: `${label} ${detail}`, annotations: {} }),
    )
  } catch {
    // Failing to log a crash must not hide the crash itself.
  }
}

const crashGuard = (label: string) => (deps: CrashGuardDependencies, value: unknown) => {
  writeFatalLine(deps, label, describeCrash(value))
  deps.rethrow(value)
}

export const handleUncaughtException = crashGuard("uncaught exception")
export const handleUnhandledRejection = crashGuard("unhandled rejection")

export const handleChildProcessGone = (
  deps: CrashGuardDependencies,
  label: string,
  reason: string,
  exitCode: number | undefined,
): void => {
  if (reason === "clean-exit") return
  writeFatalLine(deps, label, `reason=${reason}${exitCode === undefined ? "" : ` exitCode=${exitCode}`}`)
}
