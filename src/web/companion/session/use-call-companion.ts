import type { CallBotSession } from "#web/api/calls/call-bot-session.ts"
import type { LiveParticipant } from "#web/api/calls/live-participant.ts"
import { callStateOf, toCompanionView } from "./thread-call-session.ts"
import { useCallSession } from "./use-call-session.ts"
import { NO_PARTICIPANTS, useLiveParticipants } from "./use-live-participants.ts"
import { useThreadCallSession } from "./use-thread-call-session.ts"

/** The streamed participants, or the session's stored ones while the stream has named none. */
export const useSessionParticipants = (
  session: CallBotSession | null,
  isStreaming: boolean,
): ReadonlyArray<LiveParticipant> => {
  const streamed = useLiveParticipants(session?.id ?? null, isStreaming)
  return streamed.length > 0 ? streamed : (session?.participants ?? NO_PARTICIPANTS)
}

/** The call of a thread. */
export const useCallCompanion = (threadId: string | null, { withParticipants = true } = {}) => {
  const followed = useThreadCallSession(threadId)
  const { isActive, isEnded, isLoading, session } = useCallSession(followed.sessionId)
  return {
    ...toCompanionView(session),
    session,
    callState: callStateOf(session, isEnded),
    participants: useSessionParticipants(session, isActive && withParticipants),
    isLoading: isLoading || followed.isLoading,
  }
}

export type CallCompanion = ReturnType<typeof useCallCompanion>
