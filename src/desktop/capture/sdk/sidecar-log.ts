import { Effect } from "effect"
import { logDebug, logError, logInfo, logWarning, NONE } from "../../common/log-lines.ts"
import { logSafeUrl } from "../../common/log-safe-url.ts"
import type { RecallLogEvent } from "./recall-events.ts"

/** Mark the sidecar's lines about how it found a Zoom meeting's link: they explain calls that match no calendar event. */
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

/** A meeting link holds its passcode. */
const hostOnly = (message: string): string => message.replace(/https?:\/\/\S*/gi, (url) => `<url:${logSafeUrl(url)}>`)

export const isWorthForwarding = ({ level, message }: RecallLogEvent): boolean =>
  level === "warning" || level === "error" || ZOOM_URL_FINDER_FRAGMENTS.some((fragment) => message.includes(fragment))

/** That the sidecar spoke is logged at its level; what it said may be personal and goes to the debug log only. */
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
