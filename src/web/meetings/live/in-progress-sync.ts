import { Atom, type AtomRegistry } from "effect/reactivity"
import type { SessionEndReason } from "#web/api/calls/bot-session.ts"
import { legacyCallBotsClient } from "#web/api/calls/legacy-call-bots-client.ts"
import { repeatEvery } from "#web/api/hooks/polling.ts"
import {
  callBotSessionsAtom,
  ENDED_SESSION_STATUSES,
  hasEndedRecently,
  justEndedSessionIds,
  liveSessionsByPriority,
  mergeServerSessions,
  type Sessions,
  upsertRead,
} from "../bots/call-bot-sessions.ts"

export const END_REASON_MAX_ATTEMPTS = 4
export const RECENT_END_REASONS_LIMIT = 50

export interface SessionEnd {
  readonly sessionId: string
  readonly meetingLink: string
  readonly reason: SessionEndReason
  readonly endedAt: string
  readonly startedAt: string
}

/** Why recent bot sessions ended. Kept while any view follows the meetings in progress. */
export const recentEndReasonsAtom = Atom.make<ReadonlyArray<SessionEnd>>([])

export const appendEndReason = (ends: ReadonlyArray<SessionEnd>, end: SessionEnd): ReadonlyArray<SessionEnd> =>
  [...ends.filter(({ sessionId }) => sessionId !== end.sessionId), end].slice(-RECENT_END_REASONS_LIMIT)

type Client = Pick<typeof legacyCallBotsClient, "listActiveSessions" | "getSession">

/** Brings the page's sessions in step with the backend's. After `stop` the answers still on their way are dropped. */
export const makeInProgressSync = (registry: AtomRegistry.AtomRegistry, client: Client) => {
  /** Ended sessions without an end reason yet, with the number of reads so far: the backend learns the reason later. */
  const unexplained = new Map<string, number>()
  const asked = new Set<string>()
  let isStopped = false

  /** Another read, such as that of an open thread, may find a session's end first, and before its reason is known. */
  const unaskedEnds = (sessions: Sessions): ReadonlyArray<string> =>
    sessions
      .filter(({ endReason, id, status }) => ENDED_SESSION_STATUSES.has(status) && !endReason && !asked.has(id))
      .filter((session) => hasEndedRecently(session, Date.now()))
      .map(({ id }) => id)

  const readEndReason = async (sessionId: string, earlierReads: number): Promise<void> => {
    asked.add(sessionId)
    try {
      const session = await client.getSession(sessionId)
      if (isStopped) return
      const { endReason: reason, endedAt, meetingLink, startedAt } = session
      registry.update(callBotSessionsAtom, (sessions) => upsertRead(sessions, session))
      if (reason && endedAt) {
        const end = { sessionId, meetingLink, reason, endedAt, startedAt }
        registry.update(recentEndReasonsAtom, (ends) => appendEndReason(ends, end))
      } else if (earlierReads + 1 < END_REASON_MAX_ATTEMPTS) {
        unexplained.set(sessionId, earlierReads + 1)
      }
    } catch (error) {
      console.warn("[useInProgressMeetings] end-reason fetch failed", { sessionId, error })
    }
  }

  /** A bot that was turned away leaves the listing too, and would otherwise show as joining for good. */
  const readJoining = async (sessionId: string): Promise<void> => {
    try {
      const session = await client.getSession(sessionId)
      if (!isStopped) registry.update(callBotSessionsAtom, (sessions) => upsertRead(sessions, session))
    } catch (error) {
      console.warn("[useInProgressMeetings] joining session read failed", { sessionId, error })
    }
  }

  const sync = async (): Promise<void> => {
    const askedAt = Date.now()
    const listed = await client.listActiveSessions().catch((error: unknown) => {
      console.warn("[useInProgressMeetings] active-sessions sync failed", { error })
    })
    if (!listed || isStopped) return
    const known = registry.get(callBotSessionsAtom)
    const merged = mergeServerSessions(known, liveSessionsByPriority(listed), askedAt)
    registry.set(callBotSessionsAtom, merged)

    const ended = [...justEndedSessionIds(known, merged), ...unaskedEnds(merged)]
    const due = new Map([...ended.map((id) => [id, 0] as const), ...unexplained])
    // Emptied before these sessions are read, so that an overlapping sync doesn't read them too.
    unexplained.clear()
    const unlisted = merged.filter(({ id, status }) => status === "joining" && !listed.some((one) => one.id === id))
    await Promise.all([
      ...[...due].map(([sessionId, reads]) => readEndReason(sessionId, reads)),
      ...unlisted.map(({ id }) => readJoining(id)),
    ])
  }

  return {
    sync,
    stop: (): void => {
      isStopped = true
    },
  }
}

export const IN_PROGRESS_POLL_MS = 15_000

/** One poll for all views. It doesn't read at its start: the shell has restored the sessions by then. */
export const inProgressPollAtom = Atom.make((get) => {
  get.mount(recentEndReasonsAtom)
  const { sync, stop } = makeInProgressSync(get.registry, legacyCallBotsClient)
  repeatEvery(get, IN_PROGRESS_POLL_MS, sync)
  get.addFinalizer(stop)
})
