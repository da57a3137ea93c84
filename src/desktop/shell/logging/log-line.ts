import type { LogLevel } from "effect"

export const TRUNCATION_MARKER = "…[truncated]"
export const UNSERIALIZABLE_LOG_VALUE = "<unserializable>"

export interface LogRecord {
  readonly date: Date
  readonly logLevel: LogLevel.LogLevel
  readonly message: string
  readonly annotations: Readonly<Record<string, string>>
}

/** One record is one line, so that nobody can forge a record by putting a line break into a value. */
export const escapeLineBreaks = (text: string): string => text.replaceAll("\r", "\\r").replaceAll("\n", "\\n")

export const formatAnnotations = (annotations: LogRecord["annotations"]): string =>
  Object.entries(annotations)
    .toSorted(([one], [other]) => one.localeCompare(other))
    .map(([key, value]) => ` ${key}=${escapeLineBreaks(value)}`)
    .join("")

export const formatLogLine = ({ annotations, date, logLevel, message }: LogRecord): string =>
  `${date.toISOString()} ${logLevel.toUpperCase()} ${escapeLineBreaks(message)}${formatAnnotations(annotations)}\n`

/** May throw; `serializeLogValue` is the safe form. `seen` holds the arrays visited so far, to detect cycles. */
export const renderLogValue = (value: unknown, seen: Set<unknown>): string => {
  if (typeof value === "string") return value
  if (value instanceof Error) return `${value.name}: ${value.message}`
  if (!Array.isArray(value)) return JSON.stringify(value) ?? String(value)
  if (seen.has(value)) return UNSERIALIZABLE_LOG_VALUE
  seen.add(value)
  return value.map((element) => serializeLogValue(element, seen)).join(" ")
}

export const serializeLogValue = (value: unknown, seen = new Set<unknown>()): string => {
  try {
    return renderLogValue(value, seen)
  } catch {
    return UNSERIALIZABLE_LOG_VALUE // The rest of the record is still worth writing.
  }
}
