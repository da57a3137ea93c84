import type { SummaryStatus } from "#web/api/assistance/call-summary.ts"
import type { CompanionSummaryState } from "#web/api/assistance/companion.ts"

export interface SummaryFacts {
  readonly postCall: boolean
  readonly retryPending: boolean
  readonly sseStatus: SummaryStatus["status"] | null
  readonly queryStatus: SummaryStatus["status"] | null
  readonly noRecordExists: boolean
  readonly queryFailed: boolean
  readonly content: string | null
}

/** The stream is ahead of the query, but only the query has the text. */
export const summaryViewState = (facts: SummaryFacts): CompanionSummaryState => {
  const { content, noRecordExists, postCall, queryFailed, queryStatus, retryPending, sseStatus } = facts
  if (!postCall) return "unavailable"
  if (retryPending || sseStatus === "pending") return "generating"
  if (sseStatus === "failed") return "failed"
  if (sseStatus === "ready") {
    if (content !== null) return "ready"
    return noRecordExists || queryFailed ? "failed" : "generating"
  }
  if (queryStatus !== null) return queryStatus === "pending" ? "generating" : queryStatus
  if (noRecordExists) return "none"
  return queryFailed ? "failed" : "generating"
}
