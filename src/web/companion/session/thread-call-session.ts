import type { CompanionCallStatus } from "#web/api/assistance/companion.ts"
import type { CallBotSession } from "#web/api/calls/call-bot-session.ts"
import type { MeetingSessionResponse } from "#web/api/calls/meeting-session.ts"
import { liveSessionOfThread, type Sessions } from "#web/meetings/bots/call-bot-sessions.ts"
import { callStateAfter } from "#web/meetings/live/meeting-state.ts"

export type ActiveMeetingRef = Pick<MeetingSessionResponse, "sourceSessionId" | "threadId">

export const parseTimestampMs = (time: string | null | undefined): number | null => {
  const ms = Date.parse(time ?? "")
  return Number.isNaN(ms) ? null : ms
}

/** A cancelled session never took place, so it is neither live nor ended. */
export const hasSessionEnded = ({ status }: CallBotSession): boolean => status === "ended" || status === "failed"

export const isDesktopSession = ({ meetingPlatform }: CallBotSession): boolean => meetingPlatform === "desktop"

const sessionRecencyMs = ({ endedAt, startedAt }: CallBotSession): number => parseTimestampMs(endedAt ?? startedAt) ?? 0

/** The thread's live session, else the one that ended last. */
export const pickThreadSession = (sessions: Sessions, threadId: string): CallBotSession | null =>
  liveSessionOfThread(sessions, threadId) ??
  sessions
    .filter((session) => session.threadId === threadId && hasSessionEnded(session))
    .toSorted((one, other) => sessionRecencyMs(other) - sessionRecencyMs(one))[0] ??
  null

/** The one session that a thread follows. `panelSessionId` is that of a call panel which is open for this thread. */
export const resolveThreadCallSession = (
  sessions: Sessions,
  threadId: string | null,
  activeMeeting: ActiveMeetingRef | null,
  panelSessionId: string | null,
): string | null => {
  if (threadId === null) return null
  const own = pickThreadSession(sessions, threadId)
  if (own && !hasSessionEnded(own)) return own.id
  if (activeMeeting?.threadId === threadId) return activeMeeting.sourceSessionId
  const isCancelled = sessions.some(({ id, status }) => id === panelSessionId && status === "cancelled")
  return (isCancelled ? null : panelSessionId) ?? own?.id ?? null
}

export const validStartedAt = (startedAt: string): string | null =>
  parseTimestampMs(startedAt) === null ? null : startedAt

export const toCompanionView = (session: CallBotSession | null) => ({
  sessionId: session?.id ?? null,
  startedAt: session && validStartedAt(session.startedAt),
  endedAt: session?.endedAt ?? null,
  meetingLink: session?.meetingLink || null,
  meetingTitle: session?.meetingTitle ?? null,
  botDisplayName: session?.botDisplayName ?? null,
  meetingSource: session && (isDesktopSession(session) ? ("desktop" as const) : ("bot" as const)),
})

/** Where it isn't known why a session ended, the meeting may go on without its bot, but not without its user. */
export const callStateOf = (session: CallBotSession | null, isEnded: boolean): CompanionCallStatus | null => {
  if (!session) return null
  if (!isEnded) return "live"
  return callStateAfter(session.endReason ?? (isDesktopSession(session) ? "call_over" : "removed"))
}
