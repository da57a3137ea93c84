import { Effect } from "effect"
import type { OrganizationId } from "#contract/common/identifiers.ts"
import {
  AdmissionInFlightBlocked,
  AlreadyOnAnotherTeam,
  LastAdminDepartureBlocked,
  MergeRefused,
  RemovedIdentityRefused,
} from "#web/api/team/admission.ts"
import { hasEnded } from "../calls/call.ts"
import { moveSharing } from "../library/entry-access.ts"
import type { Person } from "../people/people-store.ts"
import { isoTime } from "../time.ts"
import type { World } from "../world.ts"
import { accountHoldsContent, hasSkillNameConflict, mergeSteps } from "./account-content.ts"
import { isLastAdmin, isTeam } from "./organizations.ts"

const refusalToJoin = (world: World, joiner: Person) => {
  const { id: userId, organizationId } = joiner
  const removedFrom = world.people.removedFrom.get(userId)
  if (removedFrom) return new RemovedIdentityRefused({ organizationId: removedFrom, userId })
  if (world.team.mergeRuns.isInFlightFor(userId)) return new AdmissionInFlightBlocked({ userId })
  if (isTeam(world, organizationId)) {
    return isLastAdmin(world, joiner) && world.people.membersOf(organizationId).length > 1
      ? new LastAdminDepartureBlocked({ message: "A team can't be left without an admin." })
      : new AlreadyOnAnotherTeam({ organizationId, userId })
  }
  const isRecording = world.calls.all().some((call) => call.ownerId === userId && !hasEnded(call, world.now()))
  return isRecording ? new MergeRefused({ reason: "ActiveRecordingSession" }) : null
}

/** Makes the user a member immediately, and notifies their open windows. Also used when a removed member returns. */
export const addToTeam = (world: World, joiner: Person, teamId: OrganizationId): void => {
  const { now, people, team } = world
  const { email, id } = joiner
  team.teamIds.add(teamId)
  team.joinedAt.set(id, isoTime(now()))
  for (const request of team.joinRequests.open()) {
    if (request.requesterUserId === id) team.joinRequests.resolve(request, "withdrawn", id)
  }
  // Even if they joined by request. An invitation that stayed open would let them return after a removal.
  for (const invitation of team.invitations.openTo(teamId, email)) invitation.state = "accepted"
  moveSharing(world, joiner, teamId)
  people.moveToOrganization(id, teamId)
}

/** Adds an individual to a team, by invitation or by request. A merge run then moves their content. */
export const admit = Effect.fnUntraced(function* (world: World, joiner: Person, teamId: OrganizationId) {
  const refusal = refusalToJoin(world, joiner)
  if (refusal) return yield* Effect.fail(refusal)
  const holdsContent = accountHoldsContent(world, joiner)
  const conflict = hasSkillNameConflict(world, joiner, teamId)
  const run = world.team.mergeRuns.start(joiner.id, teamId, holdsContent ? mergeSteps(world, joiner, teamId) : [])
  addToTeam(world, joiner, teamId)
  return { outcome: holdsContent ? "merged" : "repointed", mergeRunId: run.id, conflict } as const
})
