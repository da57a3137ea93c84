import { useAtomValue } from "@effect/atom-react"
import { Effect } from "effect"
import { Atom } from "effect/reactivity"
import { useMemo } from "react"
import type { CallBotSession } from "#web/api/calls/call-bot-session.ts"
import { legacyCallBotsClient } from "#web/api/calls/legacy-call-bots-client.ts"
import { JsonRequestError } from "#web/api/client/json-request.ts"
import { cachedAtom } from "#web/api/client/reactivity.ts"
import { heldData } from "#web/api/hooks/read.ts"
import { READ_RETRY, useQuery } from "#web/api/hooks/use-query.ts"
import { endedDesktopCallsAtom } from "#web/desktop/relays/call-ended-relay.ts"
import { callBotSessionsAtom, LIVE_SESSION_STATUSES, upsertRead } from "#web/meetings/bots/call-bot-sessions.ts"
import { useActiveMeeting } from "#web/meetings/live/use-active-meeting.ts"
import { hasSessionEnded, isDesktopSession } from "./thread-call-session.ts"

export const CALL_SESSION_REFRESH_MS = 5000

/** An id doesn't say whether a bot or a desktop app records its call. Null when the backend knows it as neither. */
const readSessionOfEitherKind = (sessionId: string): Promise<CallBotSession | null> =>
  legacyCallBotsClient.getSession(sessionId).catch(async (error: unknown) => {
    const recording = await legacyCallBotsClient.getDesktopSession(sessionId)
    if (recording || (error instanceof JsonRequestError && error.status === 404)) return recording
    throw error
  })

/** Reads one session. A bot's goes into the page's list, which holds no desktop recordings. */
export const fetchSessionAtom = Atom.family((sessionId: string) =>
  cachedAtom((get) => {
    const { registry } = get
    const known = registry.get(callBotSessionsAtom).find(({ id }) => id === sessionId) ?? heldData<CallBotSession>(get)
    const { getDesktopSession, getSession } = legacyCallBotsClient
    const read = !known ? readSessionOfEitherKind : isDesktopSession(known) ? getDesktopSession : getSession
    return Effect.tryPromise(() => read(sessionId)).pipe(
      Effect.map((session) => {
        if (session && !isDesktopSession(session)) {
          registry.update(callBotSessionsAtom, (sessions) => upsertRead(sessions, session))
        }
        return session
      }),
    )
  }),
)

const isLive = (session: CallBotSession | null | undefined): boolean =>
  !!session && LIVE_SESSION_STATUSES.has(session.status)

/** A call's session, kept current while it is live. All views of a session share one poll. */
export const useCallSession = (sessionId: string | null) => {
  const listed = useAtomValue(callBotSessionsAtom).find(({ id }) => id === sessionId)
  // A desktop recording that seemed to have broken off may go on.
  const isRunning = useActiveMeeting().activeMeeting?.sourceSessionId === sessionId
  const { data } = useQuery(sessionId === null ? null : fetchSessionAtom(sessionId), {
    pollMs: (read) => (isLive(listed ?? read) || (isRunning && !listed) ? CALL_SESSION_REFRESH_MS : null),
    quiet: true,
    retry: (read) => (listed || read.data !== undefined ? null : READ_RETRY),
  })
  const known = listed ?? data
  // The desktop app that has ended its recording knows why before the backend does.
  const ownEndReason = useAtomValue(endedDesktopCallsAtom).find((call) => call.sessionId === sessionId)?.reason
  const session = useMemo(
    () =>
      known
        ? { ...known, meetingLink: known.meetingLink.trim(), endReason: known.endReason ?? ownEndReason ?? null }
        : null,
    [known, ownEndReason],
  )
  return {
    session,
    isLoading: sessionId !== null && session === null,
    isActive: isLive(session),
    isEnded: session !== null && hasSessionEnded(session),
  }
}
