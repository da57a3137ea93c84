import { type Duration, Effect } from "effect"
import { logError, logWarning, NONE } from "../../common/log-lines.ts"
import type { ApiClientError } from "../../shell/backend/api-client-error.ts"
import type { ApiClient } from "../../shell/backend/api-client.ts"
import {
  type MeetingContextResolver,
  NO_MEETING_CONTEXT,
  type ResolvedMeeting,
  type UnidentifiedReason,
} from "../orchestrator/collaborators.ts"

const DEFAULT_CALL_RESOLVE_BUDGET = "3 seconds"

interface MeetingContextResolverDeps {
  readonly apiClient: Pick<ApiClient, "resolveDesktopCall">
  readonly reportUnidentifiedCall: (reason: UnidentifiedReason) => void
  readonly budget?: Duration.Input | undefined
}

/** Asks the backend which calendar event a call belongs to. The timeout is short: the call has already begun. */
export const makeMeetingContextResolver = ({
  apiClient,
  budget = DEFAULT_CALL_RESOLVE_BUDGET,
  reportUnidentifiedCall,
}: MeetingContextResolverDeps): MeetingContextResolver => {
  const unidentifiedCall = Effect.fnUntraced(function* (
    reason: UnidentifiedReason,
    failure?: ApiClientError,
  ): Effect.fn.Return<ResolvedMeeting> {
    // A 404 means that this backend has no such endpoint, so no call at all will be identified.
    const log = failure?.status === 404 ? logError : logWarning
    yield* log("call identification did not complete; the call is unidentified", {
      reason,
      status: failure?.status ?? NONE,
      errorTag: failure?.errorTag ?? NONE,
    })
    reportUnidentifiedCall(reason)
    return { ...NO_MEETING_CONTEXT, unidentified: reason }
  })

  return {
    resolve: (evidence, context) =>
      apiClient.resolveDesktopCall({ ...evidence, context }).pipe(
        Effect.matchEffect({
          onFailure: (failure) => unidentifiedCall("request_failed", failure),
          onSuccess: (answer): Effect.Effect<ResolvedMeeting> => {
            if (answer._tag === "undetermined") return unidentifiedCall("undetermined")
            if (answer._tag === "unmatched") return Effect.succeed(NO_MEETING_CONTEXT)
            const { calendarEventId, perMeetingOverride: override } = answer
            return Effect.succeed({ matched: true, calendarEventId, unidentified: null, override })
          },
        }),
        Effect.timeoutOrElse({ duration: budget, orElse: () => unidentifiedCall("timeout") }),
      ),
  }
}
