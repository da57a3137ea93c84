/*
 * Exercises the team endpoints through the web clients of different users, covering roles,
 * invitations, merge runs and join requests. `connectTeam` prepares the world and helpers that act
 * for the admin IDRIS, while the plain `api` client acts for MARA, who starts as an ordinary
 * member. Refusals are mostly compared by their tag with `refusalOf`. Where a rule depends on
 * time, the test moves the world's clock with `advance`, and state that is awkward to reach
 * through an endpoint is set or read in the stores directly.
 */
import { randomUUID } from "node:crypto"
import { Effect, Stream } from "effect"
import { describe, expect, test } from "vitest"
import { OrganizationId, UserId } from "#contract/common/identifiers.ts"
import type { Person } from "../people/people-store.ts"
import { connectWeb, listen, refusalOf, run } from "../web-client.fixture.ts"
import { IDRIS, MARA, SUNNIVA } from "../world.ts"
import { ASK_AGAIN_AFTER_MS } from "./discovery-handlers.ts"
import { OSKAR, PRIYA, TEODOR } from "./individuals.ts"
import { LINK_USES_PER_MINUTE } from "./invitation-gates.ts"
import { MAILS_PER_HOUR } from "./invitation-handlers.ts"
import { INVITATION_LIFE_MS } from "./invitation-store.ts"
import { JOIN_REQUEST_LIFE_MS } from "./join-request-store.ts"

const HALVORN = IDRIS.organizationId

const connectTeam = async () => {
  const connection = await connectWeb()
  const { clientOf, world } = connection
  // One hour per step, so that no step starts by itself while a test runs the steps by hand.
  world.team.mergeRuns.controls.stepMs = 3_600_000
  const idris = clientOf(IDRIS.id)
  const create = (email: string) => idris.invitations.createInvitation({ payload: { email } })
  return {
    ...connection,
    idris,
    create,
    /** Invites a user, and reads the token from the e-mail. */
    invite: async (email: string) => {
      // The invitation has to be created before the outbox is read, because its e-mail is then the
      // last entry.
      const { id } = await run(create(email))
      return { id, token: world.team.invitations.outbox.at(-1)!.path.replace("/invite/", "") }
    },
    accept: ({ id }: Person, token: string) => clientOf(id).invitationsAccept.acceptInvitation({ payload: { token } }),
    preview: (token: string) => clientOf("").invitationsByToken.previewInvitationByToken({ params: { token } }),
    emails: async () => (await run(idris.membership.listMembers({}))).members.map(({ email }) => email),
    /** Adds a member to the user's own organisation, which makes it a second team with the user as its admin. */
    foundTeam: (admin: Person) => {
      const id = UserId.make(randomUUID())
      // The copy keeps the organisation id, so that organisation now has two members, which is
      // enough for `isTeam`. The copy has a new id, and admins are recorded by id, so it is not an
      // admin.
      world.people.byId.set(id, { ...admin, id, email: `${id}@elsewhere.example` })
      return id
    },
  }
}

describe("roles", () => {
  test("a member can read the team's data, but can't change anything", async () => {
    const { api, world } = await connectTeam()
    // One object holds both ids, so it can be passed to the endpoints for members and to those for
    // invitations.
    const params = { userId: SUNNIVA.id, invitationId: world.team.invitations.all[1]!.id }
    const request = { params: { requestId: world.team.joinRequests.all[0]!.id } }
    // The three are IDRIS, MARA and SUNNIVA. The people who signed up on their own are not
    // counted.
    expect((await run(api.membership.listMembers({}))).members).toHaveLength(3)
    // Whoever has the token can open the invitation's link, so it mustn't appear in a list that
    // ordinary members can read.
    expect(JSON.stringify(await run(api.invitations.listInvitations({})))).not.toContain("token")
    // `Promise.all` keeps the order of the calls, so the tags below match them group by group:
    // four for membership, three for invitations and three for join requests. The last group
    // answers members as if the request didn't exist.
    expect(
      await Promise.all([
        refusalOf(api.membership.renameOrganization({ payload: { name: "Mine" } })),
        refusalOf(api.membership.changeRole({ params: { userId: MARA.id }, payload: { role: "admin" } })),
        refusalOf(api.membership.removeMember({ params })),
        refusalOf(api.membership.memberMergeRun({ params })),
        refusalOf(api.invitations.createInvitation({ payload: { email: PRIYA.email } })),
        refusalOf(api.invitations.resendInvitation({ params })),
        refusalOf(api.invitations.revokeInvitation({ params })),
        refusalOf(api.teamDiscovery.listRequests({})),
        refusalOf(api.teamDiscovery.approveRequest(request)),
        refusalOf(api.teamDiscovery.declineRequest(request)),
      ]),
    ).toEqual([
      ...Array(4).fill("InsufficientRole"),
      ...Array(3).fill("InvitationForbidden"),
      ...Array(3).fill("JoinRequestNotFound"),
    ])
  })

  test("an admin can't change the last admin, themselves, or another organisation", async () => {
    const { clientOf, idris, world } = await connectTeam()
    const demote = (userId: string) => idris.membership.changeRole({ params: { userId }, payload: { role: "member" } })
    const remove = (userId: string) => idris.membership.removeMember({ params: { userId } })
    // IDRIS is the only admin so far, and the check for the last admin comes before the one for
    // oneself.
    expect(await refusalOf(demote(IDRIS.id))).toBe("LastAdminRemovalBlocked")
    expect(await refusalOf(remove(IDRIS.id))).toBe("LastAdminRemovalBlocked")
    // With MARA as a second admin the check for the last admin passes, and the same removal now
    // reaches the check for oneself.
    await run(idris.membership.changeRole({ params: { userId: MARA.id }, payload: { role: "admin" } }))
    expect(await refusalOf(remove(IDRIS.id))).toBe("SelfTargetBlocked")
    expect(await refusalOf(remove(OSKAR.id))).toBe("MembershipNotFound")

    const oskar = clientOf(OSKAR.id)
    // Both ids exist but belong to IDRIS's organisation. OSKAR, asking from another one, gets the
    // same answer as for an unknown id.
    const params = { invitationId: world.team.invitations.all[1]!.id, requestId: world.team.joinRequests.all[0]!.id }
    expect(await refusalOf(oskar.invitations.revokeInvitation({ params }))).toBe("InvitationNotFound")
    expect(await refusalOf(oskar.teamDiscovery.approveRequest({ params }))).toBe("JoinRequestNotFound")
  })

  test("a removal ends access and open streams immediately, and an invitation restores the membership", async () => {
    const { accept, api, emails, idris, invite, world } = await connectTeam()
    // MARA is an admin before the removal, so the role "member" at the end shows that a return
    // doesn't bring the old role back.
    world.people.admins.add(MARA.id)
    const skill = world.skills.add(MARA, { name: "Private", description: "", body: "" })
    // Both streams are opened before the removal, because the test is about what happens to
    // streams that are already running.
    const heard = await listen(api.sessionEvents.streamSessionEvents({}))
    const threadEvents = await run(api.threads.subscribeUserThreadEvents({}))

    await run(idris.membership.removeMember({ params: { userId: MARA.id } }))
    // `runDrain` finishes only when the stream does, so this would hang if the removal left the
    // stream open. `Effect.exit` accepts a normal end as well as a failure.
    await run(Effect.exit(Stream.runDrain(threadEvents)))
    expect(await heard(1)).toMatchObject([{ _tag: "organization_changed" }])
    expect(await refusalOf(api.userAuth.getMe({}))).toBe("AccessEndedRefusal")
    expect(await emails()).not.toContain(MARA.email)
    // The skill now belongs to the admin who made the removal, through `handOverSkills`.
    expect(skill.ownerId).toBe(IDRIS.id)

    // This invitation comes from a different organisation than the one MARA was removed from, so
    // it doesn't count as a reinstatement and is refused.
    const elsewhere = world.team.invitations.send(OSKAR, MARA.email)
    expect(await refusalOf(accept(MARA, elsewhere.token))).toBe("RemovedIdentityRefused")
    expect(await run(accept(MARA, (await invite(MARA.email)).token))).toMatchObject({ outcome: "reinstated" })
    expect(await run(api.artifactLibrary.getTeamContext({}))).toEqual({ kind: "team", role: "member" })
    // The earlier stream has ended, so a new subscription has to show that events reach MARA
    // again.
    const heardAgain = await listen(api.threads.subscribeUserThreadEvents({}))
    world.threads.add({ ownerId: MARA.id, title: "Back" })
    expect(JSON.stringify(await heardAgain(1))).toContain("Back")
  })

  test("a team still exists after its admin has removed everybody else", async () => {
    const { idris } = await connectTeam()
    // After the second removal IDRIS is the only member, so the organisation is a team only
    // because of the `teamIds` entry that `removeMember` makes.
    for (const { id } of [MARA, SUNNIVA]) await run(idris.membership.removeMember({ params: { userId: id } }))
    expect(await run(idris.artifactLibrary.getTeamContext({}))).toEqual({ kind: "team", role: "admin" })
  })
})

describe("invitations", () => {
  // The second and third addresses differ in capitals or spaces from the ones on record, so they
  // are recognised only if the input is normalised first.
  test.each([
    ["not an address", "InvitationCreateFailed"],
    [" MARA@halvorn.example ", "InviteeAlreadyMember"],
    ["Lucan@halvorn.example", "InvitationAlreadyOpen"],
    [OSKAR.email, "InviteeAlreadyOnTeam"],
  ])("inviting %j is refused with %s", async (email, tag) => {
    const { create, foundTeam } = await connectTeam()
    // The last row needs this. While OSKAR is alone in an organisation the invitation is allowed,
    // as other tests show.
    foundTeam(OSKAR)
    expect(await refusalOf(create(email))).toBe(tag)
  })

  test("a link works once, and only for the invited address", async () => {
    const { accept, clientOf, emails, invite, preview, world } = await connectTeam()
    // Invited in capitals, while the mismatch below reports the address as PRIYA's account has it,
    // so it was normalised on the way.
    const { id, token } = await invite(PRIYA.email.toUpperCase())
    expect(await run(preview(token))).toMatchObject({ organizationName: "Halvorn" })
    expect(await refusalOf(preview("guessed"))).toBe("InvitationLinkUnavailable")
    expect(await refusalOf(accept(PRIYA, "guessed"))).toBe("InvitationLinkUnavailable")
    // `Effect.flip` makes the failure the result, so that its fields can be compared and not just
    // its tag.
    expect(await run(Effect.flip(accept(OSKAR, token)))).toMatchObject({
      invitedEmail: PRIYA.email,
      signedInEmail: OSKAR.email,
    })
    const declined = clientOf(OSKAR.id).invitationsInvitee.declineInvitation({ payload: { token } })
    expect(await refusalOf(declined)).toBe("InvitationEmailMismatch")

    // Listening starts before the invitation is accepted, so that the event isn't missed.
    const heard = await listen(clientOf(PRIYA.id).sessionEvents.streamSessionEvents({}))
    // PRIYA has no content to move, so no merge run is started and the answer has no `mergeRunId`.
    expect(await run(accept(PRIYA, token))).toEqual({ invitationId: id, outcome: "repointed" })
    expect(await heard(1)).toMatchObject([{ _tag: "organization_changed", organizationId: HALVORN }])
    expect(await emails()).toContain(PRIYA.email)
    expect(world.people.admins.has(PRIYA.id)).toBe(false)
    // The invitation is found but no longer open, so `openInvitation` fails and passes its status
    // on.
    expect(await run(Effect.flip(accept(PRIYA, token)))).toMatchObject({ status: "accepted" })
  })

  test("a link expires unless it is resent, and stops working if its sender is no longer an admin", async () => {
    const { advance, api, idris, invite, preview, world } = await connectTeam()
    const [resent, left] = [await invite(PRIYA.email), await invite(OSKAR.email)]
    const params = { invitationId: resent.id }
    // One millisecond before both invitations expire, the first is resent and its life starts
    // again. The next millisecond completes the life of the second, which has expired from then
    // on.
    advance(INVITATION_LIFE_MS - 1)
    await run(idris.invitations.resendInvitation({ params }))
    advance(1)
    expect(await refusalOf(preview(left.token))).toBe("InvitationExpired")
    await run(preview(resent.token))

    // `add` returns the set, so this promotes MARA and demotes IDRIS in one go. It bypasses the
    // endpoint, which wouldn't let IDRIS give up the role alone.
    world.people.admins.add(MARA.id).delete(IDRIS.id)
    expect(await refusalOf(preview(resent.token))).toBe("InvitationLinkUnavailable")
    // MARA is an admin now, and resending the invitation makes the same token work again.
    await run(api.invitations.resendInvitation({ params }))
    await run(preview(resent.token))
  })

  test("invitation e-mails and the use of links are rate limited", async () => {
    const { advance, create, invite, preview } = await connectTeam()
    const { token } = await invite(PRIYA.email)
    // Starts at 1 because the invitation to PRIYA has already used one e-mail. After the loop
    // exactly `MAILS_PER_HOUR` have been sent, so the next one is refused.
    for (let sent = 1; sent < MAILS_PER_HOUR; sent++) await run(create(`seller${sent}@halvorn.example`))
    expect(await refusalOf(create(OSKAR.email))).toBe("InvitationRateLimitExceeded")
    for (let used = 0; used < LINK_USES_PER_MINUTE; used++) await run(preview(token))
    expect(await refusalOf(preview(token))).toBe("InvitationRateLimitExceeded")
    // The clock moves by exactly one minute, so uses that are precisely that old must no longer
    // count.
    advance(60_000)
    await run(preview(token))
  })

  test("a user who is recording or in another team can't join, and the invitation stays open", async () => {
    const { accept, foundTeam, invite, preview, world } = await connectTeam()
    const { token } = await invite(OSKAR.email)
    // The bot session stands for a recording in progress, which is the first obstacle.
    world.calls.addBotSession({ ownerId: OSKAR.id, link: "", platform: "zoom", threadId: null, title: null })
    expect(await refusalOf(accept(OSKAR, token))).toBe("MergeRefused")
    // OSKAR is now the only admin of a team of two. The bot session still exists, so this refusal
    // takes precedence over the one for recording.
    const colleagueId = foundTeam(OSKAR)
    expect(await refusalOf(accept(OSKAR, token))).toBe("LastAdminDepartureBlocked")
    // With a second admin OSKAR could leave, so what remains is the refusal for being on another
    // team.
    world.people.admins.add(colleagueId)
    expect(await refusalOf(accept(OSKAR, token))).toBe("AlreadyOnAnotherTeam")
    // The preview works only for an open invitation, so it shows that none of the three refusals
    // used it up.
    await run(preview(token))
  })
})

test("a merge run moves the new member's content step by step, and can be resumed after a failure", async () => {
  const { accept, api, clientOf, idris, invite, world } = await connectTeam()
  const { mergeRuns } = world.team
  const oskar = clientOf(OSKAR.id)
  // Has the same name as the skill that OSKAR starts with, so one of the two has to be numbered
  // when they meet. The team's own skill keeps its name.
  const teamSkill = world.skills.add(IDRIS, { name: "Referral ask", description: "", body: "" })
  world.connectors.connect(OSKAR, "slack", [])
  const { mergeRunId = "", outcome } = await run(accept(OSKAR, (await invite(OSKAR.email)).token))
  const params = { mergeRunId, userId: OSKAR.id }
  const joined = world.people.byId.get(OSKAR.id)!
  const step = async () => {
    // The first run in the store is the one that accepting has just started. The status is then
    // read as OSKAR, who may see it as the user who joined.
    mergeRuns.advance(mergeRuns.all[0]!)
    return run(oskar.membership.mergeRunStatus({ params }))
  }
  // A function, because the result changes as the steps run. Skills without an owner are filtered
  // out.
  const ownSkills = () => world.skills.visibleTo(joined).filter((each) => "ownerId" in each && each.ownerId)

  expect(outcome).toBe("merged")
  expect(await step()).toMatchObject({ status: "running", progress: "content_moving" })
  expect(world.connectors.connectionOf(joined, "slack")).toBeDefined()
  // Thrown in place of the next step, which therefore stays in the list and is run again after the
  // resume.
  mergeRuns.controls.nextFailure = "The store timed out."
  expect(await step()).toMatchObject({ progress: "stuck", lastFailureReason: "The store timed out." })
  expect(ownSkills()).toEqual([])
  // A stuck run still has steps left, so it counts as in flight and blocks the removal.
  expect(await refusalOf(idris.membership.removeMember({ params }))).toBe("AdmissionInFlightBlocked")
  // MARA belongs to the team but is neither an admin nor the user who joined, so the run is
  // hidden.
  expect(await refusalOf(api.membership.resumeMergeRun({ params }))).toBe("AdmissionRunNotFound")

  // Has to be set before the resume, because the duration is read when the timer is set. The
  // remaining steps then follow by themselves, and the poll below waits for them.
  mergeRuns.controls.stepMs = 0
  await run(oskar.membership.resumeMergeRun({ params }))
  await expect
    .poll(() => run(idris.membership.memberMergeRun({ params })))
    .toMatchObject({ status: "completed", progress: "finished" })
  expect([teamSkill, ...ownSkills()].map(({ name }) => name)).toEqual(["Referral ask", "Referral ask (2)"])
})

describe("join requests", () => {
  // Only PRIYA is offered a team. For the two empty lists, `skipReason` tells an address that is
  // ruled out by its domain from a search that found nothing suitable.
  test.each([
    [
      PRIYA.email,
      PRIYA.id,
      { teams: [{ displayText: "Halvorn", activeMemberCount: 3, adminEmail: IDRIS.email }], skipReason: null },
    ],
    [OSKAR.email, OSKAR.id, { teams: [], skipReason: "public_mailbox_domain" }],
    [MARA.email, MARA.id, { teams: [], skipReason: "nothing_qualified" }],
  ])("teams offered to %s", async (_, id, expected) => {
    const { clientOf } = await connectTeam()
    expect(await run(clientOf(id).teamDiscovery.discoverTeams({}))).toMatchObject(expected)
  })

  test("a declined user must wait to ask again; an approval adds the user and withdraws other requests", async () => {
    const { advance, clientOf, emails, idris, world } = await connectTeam()
    const ask = ({ id }: Person) => clientOf(id).teamDiscovery.createRequest({ payload: { organizationId: HALVORN } })
    expect(await refusalOf(ask(OSKAR))).toBe("OrganizationNotDiscoverable")
    const first = await run(ask(PRIYA))
    // Asking again while a request is open returns that request instead of adding a second one.
    expect((await run(ask(PRIYA))).id).toBe(first.id)
    await run(idris.teamDiscovery.declineRequest({ params: { requestId: first.id } }))
    expect(await refusalOf(ask(PRIYA))).toBe("JoinRequestDeclinedRecently")

    // The waiting time counts as over once exactly this long has passed.
    advance(ASK_AGAIN_AFTER_MS)
    const params = { requestId: (await run(ask(PRIYA))).id }
    // Added to the store directly, since only the id of this organisation is needed. It is still
    // pending when the other request is approved.
    const other = world.team.joinRequests.add(PRIYA, OrganizationId.make("another"))
    expect(await run(idris.teamDiscovery.approveRequest({ params }))).toMatchObject({
      outcome: "repointed",
      request: { status: "approved", resolvedByUserId: IDRIS.id },
    })
    expect(await emails()).toContain(PRIYA.email)
    expect(other.status).toBe("withdrawn")
    expect(await refusalOf(idris.teamDiscovery.approveRequest({ params }))).toBe("JoinRequestAlreadyResolved")
  })

  test("approving a request closes the user's invitation, which would let him return after a removal", async () => {
    const { accept, idris, invite, world } = await connectTeam()
    const { token } = await invite(TEODOR.email)
    await run(idris.teamDiscovery.approveRequest({ params: { requestId: world.team.joinRequests.all[0]!.id } }))
    // After this removal TEODOR would qualify for a reinstatement, so it is the closed invitation
    // that keeps the token from working.
    world.people.endAccess(TEODOR.id)
    expect(await refusalOf(accept(TEODOR, token))).toBe("InvitationAlreadyResolved")
  })

  test("an expired request isn't listed and can't be approved", async () => {
    const { advance, idris } = await connectTeam()
    // The request is kept from this first listing, because its id is needed after it has dropped
    // out of the list.
    const [request] = await run(idris.teamDiscovery.listRequests({}))
    expect(request?.requesterEmail).toBe(TEODOR.email)
    // The request was already 0.2 days old at the start, so it is now past its 30 days by that
    // much.
    advance(JOIN_REQUEST_LIFE_MS)
    expect(await run(idris.teamDiscovery.listRequests({}))).toEqual([])
    const approval = idris.teamDiscovery.approveRequest({ params: { requestId: request!.id } })
    expect(await refusalOf(approval)).toBe("JoinRequestExpired")
  })
})
