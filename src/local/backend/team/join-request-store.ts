/*
 * Keeps join requests in memory and tells which of them still await an answer. `add` appends a
 * pending request, `open` filters out those that are answered or too old, and `resolve` writes the
 * answer to the same object, so everybody who holds the request sees it. Expiry is worked out from
 * `createdAt` at each check and is not written to `status`, so an expired request still says
 * "pending".
 */
import { randomUUID } from "node:crypto"
import type { UserId } from "#contract/common/identifiers.ts"
import type { JoinRequestStatus, JoinRequestView } from "#web/api/team/join-request.ts"
import type { StoreDeps } from "../events.ts"
import type { Person } from "../people/people-store.ts"
import { DAY_MINUTES, isoTime, MINUTE_MS } from "../time.ts"

export const JOIN_REQUEST_LIFE_MS = 30 * DAY_MINUTES * MINUTE_MS

export interface JoinRequest extends JoinRequestView {
  readonly requesterUserId: UserId
}

export const makeJoinRequestStore = ({ now }: StoreDeps) => {
  const requests: Array<JoinRequest> = []
  // The boundary is included: a request is expired as soon as it is exactly 30 days old.
  const hasExpired = ({ createdAt }: JoinRequest): boolean => Date.parse(createdAt) + JOIN_REQUEST_LIFE_MS <= now()
  return {
    /** Oldest first. */
    all: requests,
    hasExpired,
    open: (): ReadonlyArray<JoinRequest> => requests.filter((each) => each.status === "pending" && !hasExpired(each)),

    add: (requester: Person, targetOrganizationId: string, createdAt = now()): JoinRequest => {
      const request: JoinRequest = {
        id: randomUUID(),
        requesterUserId: requester.id,
        requesterOrganizationId: requester.organizationId,
        targetOrganizationId,
        status: "pending",
        createdAt: isoTime(createdAt),
        resolvedByUserId: null,
        resolvedAt: null,
      }
      requests.push(request)
      return request
    },

    resolve: (request: JoinRequest, status: Exclude<JoinRequestStatus, "pending">, by: UserId): void =>
      void Object.assign(request, { status, resolvedByUserId: by, resolvedAt: isoTime(now()) }),
  }
}
