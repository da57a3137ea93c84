/*
 * Lets an individual find teams at their e-mail domain and ask to join one, and lets that team's
 * admins list, approve or decline the requests. Creating a request repeats the discovery, so a
 * user can ask only a team that they would be offered. Admin actions first pass through one shared
 * lookup, which checks the caller, the team, the status and the expiry in that order. Approval
 * hands over to `admit`, which makes the requester a member.
 */
import { Effect } from "effect"
import {
  type DiscoveredTeamsResult,
  JoinRequestAlreadyResolved,
  JoinRequestDeclinedRecently,
  JoinRequestExpired,
  JoinRequestNotFound,
  JoinRequestRateLimited,
  OrganizationNotDiscoverable,
} from "#web/api/team/join-request.ts"
import { TeamDiscoveryGroup } from "#web/api/team/team-discovery-group.ts"
import { domainOf, isColleague, type Person } from "../people/people-store.ts"
import { serve } from "../serving.ts"
import { DAY_MINUTES, isoTime, MINUTE_MS } from "../time.ts"
import type { World } from "../world.ts"
import { admit } from "./admission.ts"
import { adminsOf, callingAdmin, isTeam, organizationNameOf } from "./organizations.ts"
import { makeRateLimit } from "./rate-limit.ts"

const DAY_MS = DAY_MINUTES * MINUTE_MS
const REQUESTS_PER_DAY = 3
/**
 * Counted from the moment of the refusal, and separately for each team.
 */
export const ASK_AGAIN_AFTER_MS = 7 * DAY_MS

/** Users with the same public mail domain aren't necessarily colleagues. */
const PUBLIC_MAIL_DOMAINS = new Set(["gmail.com", "outlook.com", "hotmail.com", "icloud.com", "postbox.example"])

/** The teams that an individual can ask to join: those with an admin at the same e-mail domain. */
const discoverTeams = (world: World, seeker: Person): DiscoveredTeamsResult => {
  if (PUBLIC_MAIL_DOMAINS.has(domainOf(seeker.email))) return { teams: [], skipReason: "public_mailbox_domain" }
  // A seeker who is already on a team gets no candidates, and so the reason "nothing_qualified".
  const people = isTeam(world, seeker.organizationId) ? [] : [...world.people.byId.values()]
  // The set leaves one entry for each organisation, however many members it has. An empty array
  // from the callback drops the organisation from the result.
  const teams = [...new Set(people.map(({ organizationId }) => organizationId))].flatMap((organizationId) => {
    const admin = adminsOf(world, organizationId).find(({ email }) => isColleague(seeker, email))
    // Individuals also have an organisation of their own, which must not be offered as a team.
    if (!admin || !isTeam(world, organizationId)) return []
    const displayText = organizationNameOf(world, organizationId)
    const activeMemberCount = world.people.membersOf(organizationId).length
    return [{ organizationId, displayText, activeMemberCount, adminEmail: admin.email }]
  })
  return { teams, skipReason: teams.length === 0 ? "nothing_qualified" : null }
}

export const discoveryHandlers = serve(TeamDiscoveryGroup, ({ world }) => {
  const { joinRequests } = world.team
  // Created once for all requests to these handlers. A limit made inside `createRequest` would
  // start counting afresh on every call.
  const mayAsk = makeRateLimit(world.now, REQUESTS_PER_DAY, DAY_MS)
  // Also the error for users who aren't admins, so that they don't learn whether a request exists.
  const notFound = new JoinRequestNotFound({ message: "There is no such join request." })
  const admin = callingAdmin(world, notFound)

  const adminAndRequest = Effect.fnUntraced(function* (requestId: string) {
    const caller = yield* admin
    const request = joinRequests.all.find(({ id }) => id === requestId)
    // An unknown id gives undefined here, which never equals the caller's organisation. It
    // therefore fails exactly like a request to another team.
    if (request?.targetOrganizationId !== caller.organizationId) return yield* notFound
    // Checked before the expiry, so a request that was answered is reported as answered even after
    // its time has run out.
    if (request.status !== "pending") {
      return yield* new JoinRequestAlreadyResolved({ message: "This request has already been answered." })
    }
    if (joinRequests.hasExpired(request)) return yield* new JoinRequestExpired({ message: "This request has expired." })
    return { caller, request }
  })

  return {
    discoverTeams: () => Effect.map(world.people.caller, (caller) => discoverTeams(world, caller)),

    createRequest: Effect.fnUntraced(function* ({ payload: { organizationId } }) {
      const caller = yield* world.people.caller
      // The id comes from the client, so it is checked against what discovery offers this caller
      // now. This also refuses callers who are on a team or use a public mail domain.
      if (!discoverTeams(world, caller).teams.some((team) => team.organizationId === organizationId)) {
        return yield* new OrganizationNotDiscoverable({ message: "This team isn't taking requests." })
      }
      // Takes the request that stands last in the list, so an older refusal doesn't count once a
      // newer request exists.
      const last = joinRequests.all.findLast(
        (each) => each.requesterUserId === caller.id && each.targetOrganizationId === organizationId,
      )
      // Asking again while a request is open returns that request instead of adding a duplicate,
      // and doesn't reach the rate limit.
      if (last && joinRequests.open().includes(last)) return last
      // A request declined on a Monday at 10:00 can be repeated from 10:00 on the following
      // Monday. For any other status, 0 lies in the past and so blocks nothing.
      const askAgainAt = last?.status === "declined" ? Date.parse(last.resolvedAt!) + ASK_AGAIN_AFTER_MS : 0
      if (askAgainAt > world.now()) {
        const message = "This team has just declined your request."
        return yield* new JoinRequestDeclinedRecently({ message, askAgainAfter: isoTime(askAgainAt) })
      }
      // Counted by caller, across all teams. It comes last so that the refusals above don't use up
      // the daily allowance.
      if (!mayAsk(caller.id)) return yield* new JoinRequestRateLimited({ message: "Too many join requests today." })
      return joinRequests.add(caller, organizationId)
    }),

    listRequests: () =>
      Effect.map(admin, ({ organizationId }) =>
        joinRequests
          .open()
          .filter(({ targetOrganizationId }) => targetOrganizationId === organizationId)
          .map((request) => {
            const requesterEmail = world.people.byId.get(request.requesterUserId)?.email ?? null
            // Copies the request into a new object, so the stored record doesn't gain the e-mail
            // address.
            return Object.assign({ requesterEmail }, request)
          }),
      ),

    approveRequest: Effect.fnUntraced(function* ({ params }) {
      const { caller, request } = yield* adminAndRequest(params.requestId)
      const admission = yield* admit(world, world.people.byId.get(request.requesterUserId)!, caller.organizationId)
      // Must follow `admit`, which marks the requester's open requests as withdrawn, including
      // this one. If `admit` fails, this line isn't reached and the request stays pending.
      joinRequests.resolve(request, "approved", caller.id)
      return { request, ...admission }
    }),

    declineRequest: Effect.fnUntraced(function* ({ params }) {
      const { caller, request } = yield* adminAndRequest(params.requestId)
      joinRequests.resolve(request, "declined", caller.id)
      return request
    }),
  }
})
