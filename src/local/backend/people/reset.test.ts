import { expect, test } from "vitest"
import { connectWeb, refusalOf, run } from "../web-client.fixture.ts"
import { IDRIS, MARA } from "../world.ts"

test("a reset needs its flag, deletes only the caller's data, and puts them back before onboarding", async () => {
  const { api, setFlag, world } = await connectWeb()
  world.threads.add({ ownerId: IDRIS.id, title: "Forecast" })
  world.library.addArtifact({ ownerId: MARA.id, name: "Notes", text: "" })
  const stored = () =>
    [
      world.threads.all,
      world.workspaces.all,
      world.library.artifacts,
      world.agendas.all,
      world.automations.all,
      world.skills.all,
    ].flat()
  const ofOthers = stored().filter(({ ownerId }) => ownerId !== MARA.id)
  const threads = world.threads.all.filter(({ ownerId }) => ownerId === MARA.id)

  expect(await refusalOf(api.userStateReset.resetState())).toBe("ResetForbidden")
  setFlag("enable_user_state_reset", true)
  expect(await run(api.userStateReset.resetState())).toMatchObject({
    threadsDeleted: threads.length,
    messagesDeleted: threads.flatMap(({ messages }) => messages).length,
  })
  expect(stored()).toEqual(ofOthers)
  expect(await run(api.userAuth.getMe())).toMatchObject({ onboardingCompletedAt: null })
})
