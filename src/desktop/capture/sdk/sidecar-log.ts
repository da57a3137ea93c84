import { Effect } from "effect"
import { logDebug, logError, logInfo, logWarning, NONE } from "../../common/log-lines.ts"
import { logSafeUrl } from "../../common/log-safe-url.ts"
import type { RecallLogEvent } from "./recall-events.ts"

/** Identify the sidecar's log lines on how it found a Zoom link. They help to explain unmatched calls. */
const ZOOM_URL_FINDER_FRAGMENTS = [
  "Zoom URL signal selected",
  "marketplace launcher",
  "raw join pattern",
  "live conf meeting number",
  "old-style URL",
  "Couldn't parse meeting ID",
  "new-style link",
]

const LOG_AT = { debug: logInfo, info: logInfo, warning: logWarning, error: logError }

/** Reduces URLs to their host, because a meeting link contains its passcode. */
const hostOnly = (message: string): string => message.replace(/https?:\/\/\S*/gi, (url) => `<url:${logSafeUrl(url)}>`)

export const isWorthForwarding = ({ level, message }: RecallLogEvent): boolean =>
  level === "warning" || level === "error" || ZOOM_URL_FINDER_FRAGMENTS.some((fragment) => message.includes(fragment))

/** Logs the line's message at debug level only, because it may contain personal data. */
export const logSidecarLine = (line: RecallLogEvent): Effect.Effect<void> =>
  LOG_AT[line.level]("Recall SDK sidecar log", {
    sdkLevel: line.level,
    subsystem: line.subsystem ?? NONE,
    category: line.category ?? NONE,
    message: "<extracted to debug log>",
  }).pipe(
    Effect.andThen(logDebug("Recall SDK sidecar log message", { message: hostOnly(line.message) })),
    Effect.annotateLogs({ windowId: line.window_id ?? NONE }),
  )
