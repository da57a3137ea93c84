import { useEffect, useEffectEvent, useMemo, useState, useSyncExternalStore } from "react"
import type { MeetingAgenda } from "#web/api/agendas/meeting-agenda.ts"
import { MeetingAgendasGroup } from "#web/api/agendas/meeting-agendas-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { useStableHandlers } from "#web/base/use-stable-handlers.ts"
import { meetingAgendaPollMs } from "./agenda-polling.ts"
import { useAgendaCoverage } from "./use-agenda-coverage.ts"
import { makeWatchMemory } from "./watch-memory.ts"

export interface AgendaState {
  /** Includes the marks that aren't saved yet. */
  readonly agenda: MeetingAgenda | null
  readonly isLoading: boolean
  readonly hasError: boolean
  readonly refresh: () => void
  readonly setCovered: (entryId: string, covered: boolean) => void
  readonly coverageError: boolean
}

const sendCoverage = ApiClient.mutation(MeetingAgendasGroup, "setMeetingAgendaCoverage")

const useWatchedOrRecent = (threadId: string | null, watched: boolean, isFinal: boolean): boolean => {
  const [memory] = useState(makeWatchMemory)
  useEffect(() => {
    memory.follow(threadId, watched, isFinal)
    return memory.stop
  }, [memory, threadId, watched, isFinal])
  return useSyncExternalStore(memory.subscribe, () => memory.has(threadId)) || watched
}

/**
 * A thread's agenda, polled as its phase asks. `watched`: the thread's call is live for the user. The state keeps its
 * identity while nothing in it changes, so a thread can be drawn again for each streamed word without its agenda.
 */
export const useMeetingAgenda = (threadId: string | null, watched = false): AgendaState => {
  const query = threadId ? ApiClient.query(MeetingAgendasGroup, "getMeetingAgenda", { path: { threadId } }) : null
  const { data = null, error, isLoading: isReading, refresh } = useQuery(query, { quiet: true })

  // A poll after a failed first read is no first read: the failure stays on screen until there is an answer.
  const [failedThreadId, setFailedThreadId] = useState<string | null>(null)
  const hasError = error !== null || (isReading && failedThreadId === threadId)
  if (failedThreadId !== (hasError ? threadId : null)) setFailedThreadId(hasError ? threadId : null)

  const isFinal = data?.phase === "final"
  const watchedOrRecent = useWatchedOrRecent(threadId, watched, isFinal)
  const pollMs = meetingAgendaPollMs({ phase: data?.phase, hasError, watched, watchedOrRecent })
  useQuery(query, { pollMs, quiet: true })

  const catchUp = useEffectEvent(() => void (isFinal || isReading || refresh()))
  useEffect(() => {
    if (threadId !== null && (watched || watchedOrRecent)) catchUp()
  }, [threadId, watched, watchedOrRecent])

  // There is no agenda to mark without a thread.
  const { agenda, coverageError, setCovered } = useAgendaCoverage(data, refresh, (_agenda, entryId, payload) =>
    sendCoverage({ path: { threadId: threadId!, entryId }, payload }),
  )
  const handlers = useStableHandlers({ refresh, setCovered })
  const isLoading = isReading && !hasError
  return useMemo(
    () => ({ agenda, isLoading, hasError, coverageError, ...handlers }),
    [agenda, isLoading, hasError, coverageError, handlers],
  )
}
