import { TeamDiscoveryClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { TeamDiscoveryGroup } from "#web/api/team/team-discovery-group.ts"
import { errorTagOf } from "#web/base/error-tag.ts"

export type Decision = "approve" | "decline"

export type AnswerJoinRequest = (
  requestId: string,
  decision: Decision,
  report: (outcome: "answered" | "refused") => void,
) => Promise<void>

const joinRequestsQuery = TeamDiscoveryClient.query(TeamDiscoveryGroup, "listRequests", { rereadOnFocus: true })

const sendAnswer = ({ decision, requestId }: { readonly decision: Decision; readonly requestId: string }) =>
  TeamDiscoveryClient.mutation(TeamDiscoveryGroup, `${decision}Request`)({ path: { requestId } })

/** The backend refuses the list to everybody but admins, who then see no requests. */
export const useJoinRequestReview = (onApproved?: () => void) => {
  const { data, error, refresh } = useQuery(joinRequestsQuery)
  const requests = data && errorTagOf(error) !== "JoinRequestNotFound" ? data : []
  const { run } = useWrite(sendAnswer)

  const answer: AnswerJoinRequest = async (requestId, decision, report) => {
    const result = await run({ decision, requestId })
    if (!result.ok) console.error(`[useJoinRequestReview] ${decision}Request failed`, result.error)
    // After a failure too: another admin may have answered first.
    refresh()
    if (!result.ok || decision === "approve") onApproved?.()
    report(result.ok ? "answered" : "refused")
  }

  return { requests, answer }
}
