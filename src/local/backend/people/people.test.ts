/*
 * Checks how a change of organisation shows in a user's session events, user record and team role.
 * The changes are made directly in the people store and observed through the web client, whose
 * default user is Mara.
 */
import { expect, test } from "vitest"
import { OrganizationId } from "#contract/common/identifiers.ts"
import { connectWeb, listen, run } from "../web-client.fixture.ts"
import { IDRIS, MARA } from "../world.ts"

test("moving to another organisation and signing out are published only on that user's stream", async () => {
  const { api, world } = await connectWeb()
  const heard = await listen(api.sessionEvents.streamSessionEvents({}))
  const organizationId = OrganizationId.make("another")
  world.people.signOut(IDRIS.id)
  world.people.moveToOrganization(MARA.id, organizationId)
  world.people.signOut(MARA.id)
  // Idris was signed out first, so on a shared stream his event would take the first place and
  // break the match.
  expect(await heard(2)).toMatchObject([{ _tag: "organization_changed", organizationId }, { _tag: "signed_out" }])
  expect(await run(api.userAuth.getMe({}))).toMatchObject({ organizationId })
})

test("a user with colleagues is in a team and has a role; one alone in an organisation is an individual", async () => {
  const { clientOf, world } = await connectWeb()
  const contextOf = (userId: string) => run(clientOf(userId).artifactLibrary.getTeamContext({}))
  expect(await contextOf(MARA.id)).toEqual({ kind: "team", role: "member" })
  expect(await contextOf(IDRIS.id)).toEqual({ kind: "team", role: "admin" })
  // Nobody else is in the new organisation, so Mara no longer has a team, although the same call
  // gave a role before.
  world.people.moveToOrganization(MARA.id, OrganizationId.make("another"))
  expect(await contextOf(MARA.id)).toEqual({ kind: "individual" })
})
