import { expect, test } from "vitest"
import { OrganizationId } from "#contract/identifiers.ts"
import { connectWeb, listen, run } from "../web-client.fixture.ts"
import { IDRIS, MARA } from "../world.ts"

test("a move to another organisation and a sign-out reach that person's stream alone", async () => {
  const { api, world } = await connectWeb()
  const heard = await listen(api.sessionEvents.streamSessionEvents({}))
  const organizationId = OrganizationId.make("another")
  world.signOut(IDRIS.id)
  world.moveToOrganization(MARA.id, organizationId)
  world.signOut(MARA.id)
  expect(await heard(2)).toMatchObject([{ _tag: "organization_changed", organizationId }, { _tag: "signed_out" }])
  expect(await run(api.userAuth.getMe({}))).toMatchObject({ organizationId })
})
