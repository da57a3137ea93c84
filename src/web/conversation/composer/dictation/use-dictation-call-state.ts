import { useAtomValue } from "@effect/atom-react"
import { sessionsRestoredAtom } from "#web/meetings/bots/use-global-session-restore.ts"
import { useActiveMeeting } from "#web/meetings/live/use-active-meeting.ts"
import { useInProgressMeetings } from "#web/meetings/live/use-in-progress-meetings.ts"

/** Dictation would write down the call, so it is offered only when it is known that there is none. */
export const useDictationCallState = (): "live" | "none" | "unknown" => {
  const inProgress = useInProgressMeetings()
  const areSessionsRestored = useAtomValue(sessionsRestoredAtom)
  const { hasError, isLoading } = useActiveMeeting()
  if (inProgress.length > 0) return "live"
  return areSessionsRestored && !isLoading && !hasError ? "none" : "unknown"
}
