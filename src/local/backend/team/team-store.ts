import type { UserId } from "#contract/common/identifiers.ts"
import type { MemberRow } from "#web/api/team/membership.ts"
import type { StoreDeps } from "../events.ts"
import { makeInvitationStore } from "./invitation-store.ts"
import { makeJoinRequestStore } from "./join-request-store.ts"
import { makeMergeRunStore } from "./merge-run-store.ts"

/** Stores names, invitations, join requests and merge runs. Memberships and roles are in `world.people`. */
export const makeTeamStore = (deps: StoreDeps) => ({
  /** By organisation id. */
  names: new Map<string, string>(),
  /** The organisations that somebody has joined. They are still teams if all members but one have left. */
  teamIds: new Set<string>(),
  joinedAt: new Map<UserId, string>(),
  /** Removed members who are still listed, by organisation id. A removal adds none; only tests do. */
  formerMembers: new Map<string, ReadonlyArray<MemberRow>>(),
  invitations: makeInvitationStore(deps),
  joinRequests: makeJoinRequestStore(deps),
  mergeRuns: makeMergeRunStore(deps),
})
