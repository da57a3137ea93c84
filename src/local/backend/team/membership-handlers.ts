/*
 * Answers requests about the caller's own organisation: its name, its members and their roles, and
 * the merge runs of people who join it. Endpoints for admins start from `admin`, and changes to a
 * member go through `adminAndTarget`, which searches only the caller's organisation. Merge runs
 * are matched by organisation too, so an id from elsewhere is reported as not found. The handlers
 * change the shared `people` and `team` stores in place, so they do their checks before the first
 * change.
 */
import { Effect } from "effect"
import { CurrentUser } from "#web/api/common/authorization.ts"
import { AdmissionInFlightBlocked, AdmissionRunNotFound } from "#web/api/team/admission.ts"
import {
  InsufficientRole,
  LastAdminRemovalBlocked,
  MembershipNotFound,
  OrganizationNameRejected,
  SelfTargetBlocked,
} from "#web/api/team/membership-errors.ts"
import { MembershipGroup } from "#web/api/team/membership-group.ts"
import type { MemberRow } from "#web/api/team/membership.ts"
import type { Person } from "../people/people-store.ts"
import { serve } from "../serving.ts"
import { isoTime } from "../time.ts"
import { handOverSkills } from "./account-content.ts"
import { mergeRunStatusOf } from "./merge-run-store.ts"
import { callingAdmin, isLastAdmin, organizationNameOf } from "./organizations.ts"

const MAX_NAME_LENGTH = 100

const nameRefusalOf = (name: string): string | null => {
  // The name arrives trimmed, so an input of spaces alone is refused here as empty. A name of 100
  // characters passes and one of 101 is refused.
  if (name === "") return "Enter a name for your organization."
  return name.length > MAX_NAME_LENGTH ? `The name can't be longer than ${MAX_NAME_LENGTH} characters.` : null
}

export const membershipHandlers = serve(MembershipGroup, ({ world }) => {
  const { people, team } = world
  // Read once when the handlers are built, so a member without any recorded date gets the same
  // `joinedAt` in every listing.
  const startedAt = isoTime(world.now())
  // This is an effect, not a result: each `yield*` runs it again, so the role is checked anew for
  // every request.
  const admin = callingAdmin(world, new InsufficientRole({ message: "Only team admins can do this." }))

  const rowOf = ({ email, id, name, onboardingCompletedAt }: Person): MemberRow => {
    const joinedAt = team.joinedAt.get(id) ?? onboardingCompletedAt ?? startedAt
    const role = people.admins.has(id) ? "admin" : "member"
    const identity = { userId: id, displayName: name, email, avatarUrl: null }
    return { ...identity, role, status: "active", createdAt: joinedAt, joinedAt }
  }

  /** The calling admin and the member to change. `endsAdminRole` is set if the member would lose that role. */
  const adminAndTarget = Effect.fnUntraced(function* (userId: string, endsAdminRole: boolean) {
    const caller = yield* admin
    const target = people.membersOf(caller.organizationId).find(({ id }) => id === userId)
    if (!target) return yield* new MembershipNotFound({ message: "This person is no longer on the team." })
    // This comes before the check for oneself, so a sole admin who tries to leave the role gets
    // `LastAdminRemovalBlocked`, and `SelfTargetBlocked` once there is a second admin.
    if (endsAdminRole && isLastAdmin(world, target)) {
      return yield* new LastAdminRemovalBlocked({ message: "A team needs at least one admin." })
    }
    if (target.id === caller.id) return yield* new SelfTargetBlocked({ message: "Ask another admin to do this." })
    return { caller, target }
  })

  /** A merge run is visible to the user who joined and to the team's admins. */
  const visibleRun = Effect.fnUntraced(function* (mergeRunId: string) {
    const { id, organizationId } = yield* CurrentUser
    const run = team.mergeRuns.all.find((each) => each.id === mergeRunId && each.organizationId === organizationId)
    // A run that the caller may not see fails just like an unknown id, so the answer doesn't
    // reveal that it exists.
    return run && (run.userId === id || people.admins.has(id)) ? run : yield* new AdmissionRunNotFound()
  })

  return {
    getOrganization: () =>
      Effect.map(CurrentUser, ({ organizationId: id }) => ({ id, name: organizationNameOf(world, id) })),

    renameOrganization: Effect.fnUntraced(function* ({ payload }) {
      const { organizationId } = yield* admin
      const name = payload.name.trim()
      const message = nameRefusalOf(name)
      if (message !== null) return yield* new OrganizationNameRejected({ message })
      team.names.set(organizationId, name)
    }),

    listMembers: () =>
      Effect.map(CurrentUser, ({ organizationId }) => {
        const active = people.membersOf(organizationId).map(rowOf)
        // Comparing the dates as text gives the order in time only while they all use the same ISO
        // format. Former members are appended after the sorted ones.
        const oldestFirst = active.toSorted((one, other) => one.joinedAt.localeCompare(other.joinedAt))
        return { members: [...oldestFirst, ...(team.formerMembers.get(organizationId) ?? [])] }
      }),

    changeRole: Effect.fnUntraced(function* ({ params, payload: { role } }) {
      // Only a demotion can cost the team its last admin, so a promotion passes false.
      const { target } = yield* adminAndTarget(params.userId, role === "member")
      if (role === "admin") people.admins.add(target.id)
      else people.admins.delete(target.id)
      return { userId: target.id, role }
    }),

    removeMember: Effect.fnUntraced(function* ({ params }) {
      const { caller, target } = yield* adminAndTarget(params.userId, true)
      // Checked before the first change, so a refused removal leaves skills and access as they
      // were.
      if (team.mergeRuns.isInFlightFor(target.id)) return yield* new AdmissionInFlightBlocked({ userId: target.id })
      // If a team of two loses one member, the member count alone no longer makes it a team. This
      // entry keeps `isTeam` true.
      team.teamIds.add(caller.organizationId)
      handOverSkills(world, target, caller)
      people.endAccess(target.id)
    }),

    memberMergeRun: Effect.fnUntraced(function* ({ params }) {
      const { organizationId } = yield* admin
      // Runs are stored oldest first, so `findLast` gives the user's latest one.
      const run = team.mergeRuns.all.findLast(
        (each) => each.userId === params.userId && each.organizationId === organizationId,
      )
      return run ? mergeRunStatusOf(run) : yield* new AdmissionRunNotFound()
    }),

    mergeRunStatus: ({ params }) => Effect.map(visibleRun(params.mergeRunId), mergeRunStatusOf),

    resumeMergeRun: Effect.fnUntraced(function* ({ params }) {
      const run = yield* visibleRun(params.mergeRunId)
      // Does nothing unless the run is stuck. Otherwise it only schedules the next step, so the
      // status returned below is that of a run under way.
      team.mergeRuns.resume(run)
      return mergeRunStatusOf(run)
    }),
  }
})
