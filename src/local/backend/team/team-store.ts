import type { UserId } from "#contract/common/identifiers.ts"
import type { MemberRow } from "#web/api/team/membership.ts"
import type { StoreDeps } from "../events.ts"
import { makeInvitationStore } from "./invitation-store.ts"
import { makeJoinRequestStore } from "./join-request-store.ts"
import { makeMergeRunStore } from "./merge-run-store.ts"

/** Who is in which organisation, and in which role, is kept in `world.people`. */
export const makeTeamStore = (deps: StoreDeps) => ({
  /** By organisation id. */
  names: new Map<string, string>(),
  /** The organisations that somebody has joined. They stay teams when all but one have left. */
  teamIds: new Set<string>(),
  joinedAt: new Map<UserId, string>(),
  /** By organisation id: rows that are listed as removed. A removal leaves none, so only a test adds them. */
  formerMembers: new Map<string, ReadonlyArray<MemberRow>>(),
  invitations: makeInvitationStore(deps),
  joinRequests: makeJoinRequestStore(deps),
  mergeRuns: makeMergeRunStore(deps),
})
