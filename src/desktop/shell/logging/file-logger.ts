import { Cause, Logger, Record, References } from "effect"
import type { LogFileSink } from "./log-file-sink.ts"
import { formatLogLine, type LogRecord, serializeLogValue } from "./log-line.ts"

/** The runtime exists before Electron knows the logs folder. Until a sink is attached, records are dropped. */
let attachedSink: Pick<LogFileSink, "write"> | undefined
let isWriting = false

export const attachLogFileSink = (sink: Pick<LogFileSink, "write">): void => void (attachedSink = sink)

const reportFailedRecord = (sink: Pick<LogFileSink, "write">, failure: unknown) => {
  try {
    const annotations = { error: String(failure) }
    sink.write(
      formatLogLine({ date: new Date(), logLevel: "Error", message: "[desktop] log record write failed", annotations }),
    )
  } catch {
    // There is nowhere left to report this, and logging must never fail its caller.
  }
}

/** A record that is logged during a write is dropped. Otherwise a failing sink could recurse endlessly. */
export const writeLogRecordToAttachedSink = (record: LogRecord): void => {
  if (!attachedSink || isWriting) return
  isWriting = true
  try {
    attachedSink.write(formatLogLine(record))
  } catch (failure) {
    reportFailedRecord(attachedSink, failure)
  } finally {
    isWriting = false
  }
}

const toRecord = ({ cause, date, fiber, logLevel, message }: Logger.Options<unknown>): LogRecord => ({
  date,
  logLevel,
  message: serializeLogValue(message),
  annotations: {
    ...Record.map(fiber.getRef(References.CurrentLogAnnotations), (value) => serializeLogValue(value)),
    ...(cause.reasons.length > 0 && { cause: Cause.pretty(cause) }),
  },
})

export const fileLogger = Logger.make((options) => writeLogRecordToAttachedSink(toRecord(options)))

/**
 * Prints the format of the log file. Effect's own formats escape quotes, which would hide secrets from `maskStreams`.
 */
export const consoleLogger = Logger.make((options) => void process.stdout.write(formatLogLine(toRecord(options))))
