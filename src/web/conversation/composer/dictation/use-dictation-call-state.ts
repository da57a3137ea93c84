import { useAtomValue } from "@effect/atom-react"
import { sessionsRestoredAtom } from "#web/meetings/bots/use-global-session-restore.ts"
import { useActiveMeeting } from "#web/meetings/live/use-active-meeting.ts"
import { useIsInCall } from "#web/meetings/live/use-is-in-call.ts"

/** Dictation would write down the call, so it is offered only when it is known that there is none. */
export const useDictationCallState = (): "live" | "none" | "unknown" => {
  const isInCall = useIsInCall()
  const areSessionsRestored = useAtomValue(sessionsRestoredAtom)
  const { hasError, isLoading } = useActiveMeeting()
  if (isInCall) return "live"
  return areSessionsRestored && !isLoading && !hasError ? "none" : "unknown"
}
