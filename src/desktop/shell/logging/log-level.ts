import type { LogLevel } from "effect"

/** The log levels by their names in the configuration. */
export const DESKTOP_LOG_LEVELS: ReadonlyMap<string, LogLevel.LogLevel> = new Map([
  ["all", "All"],
  ["trace", "Trace"],
  ["debug", "Debug"],
  ["info", "Info"],
  ["warning", "Warn"],
  ["error", "Error"],
  ["fatal", "Fatal"],
  ["none", "None"],
])

const levelNamed = (name: string | undefined) => DESKTOP_LOG_LEVELS.get(name?.trim().toLowerCase() ?? "")

/** The environment's choice (`raw`) wins over the build's (`baked`). */
export const desktopMinimumLogLevel = (raw: string | undefined, baked: string | undefined): LogLevel.LogLevel =>
  levelNamed(raw) ?? levelNamed(baked) ?? "Info"
