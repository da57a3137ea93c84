import { useEffect, useState } from "react"
import type { CallBotSession } from "#web/api/calls/call-bot-session.ts"
import { parseTimestampMs } from "../session/thread-call-session.ts"

export const WAITING_ROOM_AFTER_MS = 60_000

/** A bot that has been joining for a minute is taken to be in the waiting room. */
export const useWaitingRoomReached = (
  isJoining: boolean,
  onCallActionsEnabled: boolean,
  sessionId: string | null,
  session: Pick<CallBotSession, "joiningSince" | "serverNow"> | null,
): boolean => {
  const [since, serverNow] = [parseTimestampMs(session?.joiningSince), parseTimestampMs(session?.serverNow)]
  // By the backend's own clock where it tells it, because this computer's may be minutes off.
  const serverElapsedMs = since === null || serverNow === null ? null : serverNow - since
  const attempt = isJoining && onCallActionsEnabled ? `${sessionId} ${since}` : null

  const [overdueAttempt, setOverdueAttempt] = useState<string | null>(null)
  if (overdueAttempt !== null && overdueAttempt !== attempt) setOverdueAttempt(null)
  useEffect(() => {
    if (attempt === null) return
    const elapsedMs = serverElapsedMs ?? (since === null ? 0 : Date.now() - since)
    const timer = setTimeout(() => setOverdueAttempt(attempt), Math.max(0, WAITING_ROOM_AFTER_MS - elapsedMs))
    return () => clearTimeout(timer)
  }, [attempt, serverElapsedMs, since])

  return attempt !== null && (overdueAttempt === attempt || (serverElapsedMs ?? 0) >= WAITING_ROOM_AFTER_MS)
}
