import { RegistryContext, useAtomValue } from "@effect/atom-react"
import { Atom } from "effect/reactivity"
import { use, useEffect } from "react"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { SummaryStatusEvent } from "#web/api/assistance/call-summary.ts"
import { type CompanionCallStatus, isCallEnded } from "#web/api/assistance/companion.ts"
import { PostCallProcessingGroup } from "#web/api/assistance/post-call-processing-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { reloadQuery } from "#web/api/hooks/read.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { connectionOf, followStream } from "#web/api/streams/follow-stream.ts"
import { streamSseEvents } from "#web/api/streams/stream-sse-events.ts"
import { errorTagOf } from "#web/base/error-tag.ts"
import { type SummaryFacts, summaryViewState } from "./summary-view-state.ts"

export const SUMMARY_POLL_MS = 5000

const summaryQuery = (sessionId: string) =>
  ApiClient.query(PostCallProcessingGroup, "getSummary", { path: { sessionId } })

const sendRetry = ApiClient.mutation(PostCallProcessingGroup, "retrySummary")

/**
 * The last status that the stream sent. The stream isn't reopened: a final status is kept after an orderly end, and
 * anything else becomes null, which leaves the summary to the query.
 */
const summaryStatusAtom = Atom.family((sessionId: string) =>
  Atom.make((get): SummaryFacts["sseStatus"] => {
    let last: SummaryFacts["sseStatus"] = null
    const url = `${API_V1_PREFIX}/call-bots/sessions/${encodeURIComponent(sessionId)}/summary/stream`
    const connect = connectionOf(() =>
      streamSseEvents({ url, schema: SummaryStatusEvent, eventTypes: ["summary_status"] }),
    )
    get.addFinalizer(
      followStream(
        { connect, retry: null },
        {
          onEvent: (event) => event.sessionId === sessionId && get.setSelf((last = event.status)),
          onEnd: (failure) => {
            if (failure || last === "pending") get.setSelf(null)
            // The summary may have been begun since the query found none.
            if (failure) get.refresh(summaryQuery(sessionId))
          },
        },
      ),
    )
    return null
  }),
)

const noStatusAtom = Atom.readable((): SummaryFacts["sseStatus"] => null)

/** The summary of a call. Nothing is read before the call is over. */
export const useSummaryState = (sessionId: string | null, callState: CompanionCallStatus) => {
  const registry = use(RegistryContext)
  const endedId = isCallEnded(callState) ? sessionId : null
  const sseStatus = useAtomValue(endedId === null ? noStatusAtom : summaryStatusAtom(endedId))
  const { data, error, isRefreshing, refresh } = useQuery(endedId === null ? null : summaryQuery(endedId), {
    // After a lost stream, nothing else would tell that the summary is ready.
    pollMs: (summary) => (sseStatus === null && summary?.status === "pending" ? SUMMARY_POLL_MS : null),
  })
  const queryStatus = data?.status ?? null
  const content = data?.status === "ready" ? data.content : null

  useEffect(() => {
    if (sseStatus === "ready" && queryStatus !== "ready") refresh()
  }, [queryStatus, refresh, sseStatus])

  const { pending, run } = useWrite(async (id: string) => {
    await sendRetry({ path: { sessionId: id } }).catch((error: unknown) =>
      console.warn("[useSummaryState] retrySummary request failed", error),
    )
    // Both start afresh, or the stream's last "failed" would hide the new summary for good. Also after a refusal: when
    // only the read had failed, the backend has nothing to retry.
    registry.refresh(summaryStatusAtom(id))
    await reloadQuery(registry, summaryQuery(id))
  })

  const queryFailed = error !== null && !isRefreshing
  const state = summaryViewState({
    postCall: endedId !== null,
    retryPending: endedId !== null && pending.includes(endedId),
    sseStatus,
    queryStatus,
    noRecordExists: queryFailed && errorTagOf(error) === "SummaryNotFound",
    queryFailed,
    content,
  })
  return { state, content, retry: (): void => void (endedId !== null && run(endedId)) }
}
