import { useAtomMount, useAtomValue } from "@effect/atom-react"
import type { MeetingSessionResponse } from "#web/api/calls/meeting-session.ts"
import {
  callBotSessionsAtom,
  IN_CALL_STATUSES,
  type Sessions,
  TERMINAL_SESSION_STATUSES,
} from "../bots/call-bot-sessions.ts"
import { inProgressPollAtom } from "./in-progress-sync.ts"
import { useActiveMeeting } from "./use-active-meeting.ts"

/** The active meeting has a poll of its own, which may still report a bot that has left. */
export const isStillActive = (sessions: Sessions, active: MeetingSessionResponse | null): boolean =>
  active?.status === "active" &&
  !sessions.some(({ id, status }) => id === active.sourceSessionId && TERMINAL_SESSION_STATUSES.has(status))

export const isInCall = (sessions: Sessions, active: MeetingSessionResponse | null): boolean =>
  sessions.some(({ status }) => IN_CALL_STATUSES.has(status)) || isStillActive(sessions, active)

/**
 * Whether `useInProgressMeetings` has any row. The composer asks this, because the rows need the grammar of meeting
 * links, which is too much for a first screen.
 */
export const useIsInCall = (): boolean => {
  useAtomMount(inProgressPollAtom)
  const sessions = useAtomValue(callBotSessionsAtom)
  return isInCall(sessions, useActiveMeeting().activeMeeting)
}
