import { useAtomValue } from "@effect/atom-react"
import { Effect } from "effect"
import { Atom } from "effect/reactivity"
import { useCallback } from "react"
import type { CallBotSession } from "#web/api/calls/call-bot-session.ts"
import { legacyCallBotsClient } from "#web/api/calls/legacy-call-bots-client.ts"
import { cachedAtom } from "#web/api/client/reactivity.ts"
import { heldData } from "#web/api/hooks/read.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { isDesktopApp } from "#web/base/client-identity.ts"
import { useOnCallActionsEnabled } from "#web/desktop/recording/recording-flags.ts"
import { callBotSessionsAtom } from "#web/meetings/bots/call-bot-sessions.ts"
import { callPanelAtom } from "#web/meetings/bots/call-panel-state.ts"
import { sessionsRestoredAtom } from "#web/meetings/bots/use-global-session-restore.ts"
import { useActiveMeeting } from "#web/meetings/live/use-active-meeting.ts"
import { resolveThreadCallSession } from "./thread-call-session.ts"

export const LATEST_DESKTOP_SESSION_POLL_MS = 5000

/** A failure repeats the last answer: the poll asks again, and must not make the thread look as if it were loading. */
const latestDesktopSessionQuery = Atom.family((threadId: string) =>
  cachedAtom(
    (get) => {
      const held = heldData<CallBotSession | null>(get) ?? null
      return Effect.promise(() => legacyCallBotsClient.getLatestDesktopSessionForThread(threadId).catch(() => held))
    },
    // A browser polls seldom in the background, and may miss a whole recording.
    { rereadOnFocus: !isDesktopApp() },
  ),
)

export const useLatestThreadDesktopSession = (threadId: string | null, enabled: boolean) => {
  const { data, isLoading } = useQuery(enabled && threadId !== null ? latestDesktopSessionQuery(threadId) : null, {
    pollMs: (session) => (!session || session.status === "active" ? LATEST_DESKTOP_SESSION_POLL_MS : null),
    quiet: true,
  })
  return { session: data ?? null, isLoading }
}

/** The session that a thread follows. The backend is asked only when the page itself knows of none. */
export const useThreadCallSession = (threadId: string | null) => {
  const sessions = useAtomValue(callBotSessionsAtom)
  const panel = useAtomValue(callPanelAtom)
  const { activeMeeting } = useActiveMeeting()
  const panelSessionId = panel?.threadId === threadId ? panel.sessionId : null
  const resolve = (panelId: string | null) => resolveThreadCallSession(sessions, threadId, activeMeeting, panelId)

  // With on-call actions no panel is shown, but a link still opens it, perhaps on an earlier call than the latest.
  const hasPanel = !useOnCallActionsEnabled()
  const knownId = resolve(hasPanel ? panelSessionId : null)
  const { isLoading, session } = useLatestThreadDesktopSession(threadId, !hasPanel && knownId === null)
  const latestId = session?.threadId === threadId ? session.id : null
  return { sessionId: knownId ?? latestId ?? resolve(panelSessionId), isLoading }
}

export const useThreadCallSessionId = (threadId: string | null): string | null =>
  useThreadCallSession(threadId).sessionId

export const useSessionsRestored = (): boolean => useAtomValue(sessionsRestoredAtom)

/** Tells whether the thread would follow a session if its panel were opened. */
export const useIsThreadCallSession = (threadId: string): ((sessionId: string) => boolean) => {
  const sessions = useAtomValue(callBotSessionsAtom)
  const isRestored = useSessionsRestored()
  const { activeMeeting } = useActiveMeeting()
  return useCallback(
    (sessionId) =>
      isRestored &&
      !sessions.some((session) => session.id === sessionId && session.threadId !== threadId) &&
      resolveThreadCallSession(sessions, threadId, activeMeeting, sessionId) === sessionId,
    [activeMeeting, isRestored, sessions, threadId],
  )
}
