import { useNavigate } from "@tanstack/react-router"
import { logRejection } from "#web/base/log-rejection.ts"
import { useCallPanel } from "#web/meetings/bots/use-call-panel.ts"
import { useActiveMeeting } from "#web/meetings/live/use-active-meeting.ts"
import { useInProgressMeetings } from "#web/meetings/live/use-in-progress-meetings.ts"

export type OpenCallModel =
  | { readonly kind: "single"; readonly openCall: () => void }
  | { readonly kind: "multiple" }
  | { readonly kind: "none" }

/** Opens the panel of the one call in progress, in the thread that the call belongs to. */
export const useOpenCallAction = (threadId: string): OpenCallModel => {
  const { activeMeeting } = useActiveMeeting()
  const inProgressCount = useInProgressMeetings().length
  const { open } = useCallPanel()
  const navigate = useNavigate()

  if (!activeMeeting || inProgressCount !== 1) {
    return { kind: activeMeeting || inProgressCount > 0 ? "multiple" : "none" }
  }
  const openCall = () => {
    const { sourceSessionId: sessionId, threadId: callThreadId } = activeMeeting
    if (!sessionId) return
    open(sessionId, callThreadId)
    if (callThreadId === threadId) return
    logRejection(navigate({ to: "/threads/$threadId", params: { threadId: callThreadId }, search: { sessionId } }))
  }
  return { kind: "single", openCall }
}
