import * as fs from "node:fs"
import { join } from "node:path"
import { Effect } from "effect"
import type { RunFork } from "../common/run-fork.ts"
import type { CommandLine } from "../platform/application.ts"
import { makeBreadcrumbWriter } from "../shell/guards/breadcrumb-writer.ts"
import {
  type CrashGuardDependencies,
  handleUncaughtException,
  handleUnhandledRejection,
  rethrowMasked,
} from "../shell/guards/crash-guards.ts"
import {
  type DeveloperAccess,
  developerAccessAllowed,
  enforceRemoteDebuggingPolicy,
  logRemoteDebuggingDecision,
} from "../shell/guards/remote-debugging-policy.ts"
import { installStdioErrorGuards } from "../shell/guards/stdio-guards.ts"
import { attachLogFileSink } from "../shell/logging/file-logger.ts"
import { makeLogFileSink } from "../shell/logging/log-file-sink.ts"
import { maskStreams } from "../shell/logging/masked-streams.ts"
import { redactCredentials } from "../shell/logging/redaction.ts"

export interface ProcessGuardDependencies extends DeveloperAccess {
  readonly paths: { readonly userData: () => string; readonly logs: () => string }
  readonly commandLine: CommandLine
  readonly exit: (code: number) => void
  readonly now: () => number
  readonly runFork: RunFork
}

/** Runs first in the main process, so that every later failure is logged. */
export const installProcessGuards = (deps: ProcessGuardDependencies) => {
  const { now, paths, runFork } = deps
  const writeBreadcrumb = makeBreadcrumbWriter({
    appendFile: (path, text, mode) => fs.appendFileSync(path, redactCredentials(text), { mode }),
    join,
    userDataFolder: paths.userData,
    now,
  })

  const streams = [process.stdout, process.stderr]
  maskStreams(streams)
  installStdioErrorGuards(streams, ({ code }) => writeBreadcrumb(`stdio guard tripped: ${code ?? "unknown"}`))

  const sink = makeLogFileSink({
    directory: paths.logs(),
    fs,
    join,
    onWriteFailure: ({ message }) => writeBreadcrumb(`log file write failed: ${message}`),
  })
  attachLogFileSink(sink)
  runFork(Effect.logInfo("[desktop] file logger installed"))

  const decision = enforceRemoteDebuggingPolicy(deps)
  runFork(logRemoteDebuggingDecision(decision))
  if (decision._tag === "RefusalFailed") deps.exit(1)

  const crashGuardDeps: CrashGuardDependencies = { sink, now, rethrow: rethrowMasked }
  process.on("uncaughtException", (error) => handleUncaughtException(crashGuardDeps, error))
  process.on("unhandledRejection", (reason) => handleUnhandledRejection(crashGuardDeps, reason))

  return { crashGuardDeps, allowsDeveloperTools: developerAccessAllowed(deps) }
}
