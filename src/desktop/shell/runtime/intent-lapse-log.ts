import { makeLogger } from "../../common/logger.ts"
import type { RunFork } from "../../common/run-fork.ts"
import type { MeetingCallIntentEntry } from "../../overlay-control/call-cards/meeting-call-intent-registry.ts"

/** Logs that a user's intent to record a meeting has expired without a recording. */
export const makeIntentLapseLog =
  (runFork: RunFork) =>
  ({ intent, key }: MeetingCallIntentEntry, resolvedEventId: string | null): void => {
    const { info } = makeLogger(runFork)
    const lapsed = { calendarEventId: key.calendarEventId, intent: intent.kind }
    if (resolvedEventId === null) info("Meeting intent expired before its call was detected", lapsed)
    else info("Meeting intent expired after its link was detected as another meeting", { ...lapsed, resolvedEventId })
  }
