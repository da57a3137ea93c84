import { useEffect } from "react"
import { clipped } from "#contract/common/text.ts"
import { withBaseUrl } from "#web/api/client/base-url.ts"
import { reportUnexpectedApiFailure } from "#web/api/client/unexpected-failure.ts"
import { DataSourcesPublicGroup } from "#web/api/connectors/data-sources-public-group.ts"
import { MAX_OUTCOME_DESCRIPTION_LENGTH, type OrgApprovalOutcomeInput } from "#web/api/connectors/org-approval.ts"
import { ORG_APPROVAL_STATE_PREFIX } from "#web/base/oauth-callback.ts"

export const ORG_APPROVAL_OUTCOME_PATH = DataSourcesPublicGroup.endpoints.recordOrgApprovalOutcome.path

const LOGGED_BODY_LENGTH = 500

/** Not through a client of the app: the admin may be a stranger, of whom nothing but the outcome is sent. */
const postOutcome = async (body: string, signal: AbortSignal): Promise<void> => {
  const request = { url: withBaseUrl(ORG_APPROVAL_OUTCOME_PATH), method: "POST" }
  try {
    const headers = { "content-type": "application/json" }
    const response = await fetch(request.url, { method: "POST", headers, body, signal })
    if (response.ok) return
    const { status } = response
    console.warn("org-approval outcome POST rejected", {
      status,
      body: (await response.text()).slice(0, LOGGED_BODY_LENGTH),
    })
    reportUnexpectedApiFailure({ status }, request, { expectedStatuses: [] })
  } catch {
    if (!signal.aborted) reportUnexpectedApiFailure({}, request)
  }
}

/** Tells the backend what the admin decided. The admin can do nothing about a failure, and isn't shown one. */
export const useRecordOrgApprovalOutcome = (outcome: {
  readonly [Field in keyof OrgApprovalOutcomeInput]?: string | undefined
}): void => {
  const { errorDescription = "" } = outcome
  const sent = { ...outcome, errorDescription: clipped(errorDescription, MAX_OUTCOME_DESCRIPTION_LENGTH) || undefined }
  const body = outcome.state?.startsWith(ORG_APPROVAL_STATE_PREFIX) ? JSON.stringify(sent) : null
  useEffect(() => {
    if (body === null) return
    const request = new AbortController()
    void postOutcome(body, request.signal)
    return () => request.abort()
  }, [body])
}
