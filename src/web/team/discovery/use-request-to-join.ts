import { useState } from "react"
import type { OrganizationId } from "#contract/common/identifiers.ts"
import { TeamDiscoveryClient } from "#web/api/client/api-client.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { JoinRequestDeclinedRecently } from "#web/api/team/join-request.ts"
import { TeamDiscoveryGroup } from "#web/api/team/team-discovery-group.ts"
import { errorTagOf } from "#web/base/error-tag.ts"

export type RequestState = "idle" | "sending" | "sent" | "unavailable" | "rateLimited" | "declinedRecently" | "failed"

interface Attempt {
  readonly state: RequestState
  readonly askAgainAfter?: string
}

export const canRequest = (state: RequestState): boolean => state === "idle" || state === "failed"

const failedAttempt = (error: unknown): Attempt => {
  if (error instanceof JoinRequestDeclinedRecently) {
    return { state: "declinedRecently", askAgainAfter: error.askAgainAfter }
  }
  if (errorTagOf(error) === "OrganizationNotDiscoverable") return { state: "unavailable" }
  return { state: errorTagOf(error) === "JoinRequestRateLimited" ? "rateLimited" : "failed" }
}

const createRequest = (organizationId: OrganizationId) =>
  TeamDiscoveryClient.mutation(TeamDiscoveryGroup, "createRequest")({ payload: { organizationId } })

/** One request for each team while the page is open. Only one that failed can be repeated. */
export const useRequestToJoin = () => {
  const { run } = useWrite(createRequest)
  const [attempts, setAttempts] = useState<ReadonlyMap<OrganizationId, Attempt>>(new Map())
  const stateOf = (organizationId: OrganizationId): RequestState => attempts.get(organizationId)?.state ?? "idle"

  const requestToJoin = async (organizationId: OrganizationId): Promise<void> => {
    if (!canRequest(stateOf(organizationId))) return
    const record = (attempt: Attempt) => setAttempts((held) => new Map(held).set(organizationId, attempt))
    record({ state: "sending" })
    const result = await run(organizationId)
    if (result.ok) return record({ state: "sent" })
    console.error("[useRequestToJoin] createRequest failed", result.error)
    record(failedAttempt(result.error))
  }

  const askAgainAfterOf = (organizationId: OrganizationId) => attempts.get(organizationId)?.askAgainAfter ?? null
  return { requestToJoin, stateOf, askAgainAfterOf }
}
