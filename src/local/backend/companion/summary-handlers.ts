/*
 * Serves a call's summary: reading it, retrying it and streaming its status. Reading and retrying
 * share one lookup, which answers SummaryNotFound both when the call isn't found and when it has
 * no summary yet. The stream needs only the call.
 */
import { Effect, Stream } from "effect"
import { SummaryNotFailed, SummaryNotFound } from "#web/api/assistance/call-summary.ts"
import { PostCallProcessingGroup } from "#web/api/assistance/post-call-processing-group.ts"
import { enveloped } from "../events.ts"
import { findOwn } from "../ownership.ts"
import { serve } from "../serving.ts"
import { beginSummary } from "./post-call.ts"

const missing = (sessionId: string) => new SummaryNotFound({ sessionId, message: "This call has no summary." })

export const summaryHandlers = serve(PostCallProcessingGroup, ({ world }) => {
  const ownSummary = Effect.fnUntraced(function* (sessionId: string) {
    const call = yield* findOwn(world.calls.all(), sessionId, missing(sessionId))
    const { summary } = world.companion.of(call.id)
    return summary ? { call, summary } : yield* missing(sessionId)
  })

  return {
    getSummary: ({ params }) => Effect.map(ownSummary(params.sessionId), ({ summary }) => summary),
    retrySummary: Effect.fnUntraced(function* ({ params: { sessionId } }) {
      const { call, summary } = yield* ownSummary(sessionId)
      // Any other status is refused, so a retry can't replace a summary that is ready.
      if (summary.status !== "failed")
        return yield* new SummaryNotFailed({ sessionId, message: "The summary hasn't failed." })
      beginSummary(world, call)
      return { ok: true }
    }),
    // Also opens before there is a summary, because a screen may know that the call has ended before the backend does.
    streamSummaryStatus: Effect.fnUntraced(function* ({ params: { sessionId } }) {
      yield* findOwn(world.calls.all(), sessionId, { _tag: "SessionNotFound", message: "There is no such session." })
      // Taken before the current status is read. In the reverse order, a change between the two
      // steps could be missed.
      const live = yield* world.eventsTo(sessionId, "summary")
      const { summary } = world.companion.of(sessionId)
      // A summary that is ready already gives this one item and then "done", because `takeUntil`
      // keeps the item that matches. A "failed" status leaves the stream open.
      const current = Stream.fromIterable(summary ? [{ sessionId, status: summary.status }] : [])
      return current.pipe(
        Stream.concat(live),
        Stream.takeUntil(({ status }) => status === "ready"),
        enveloped("summary_status"),
        Stream.concat(Stream.succeed({ type: "done" } as const)),
      )
    }),
  }
})
