/*
 * Checks both sides of a reset: what it deletes and what it must leave alone. Each test records
 * the stores' contents, resets Mara's state through the API and then compares. The feature flag
 * has to be set first, as the reset is refused without it.
 */
import { expect, test } from "vitest"
import { PersonalityStep } from "#web/api/personality/personality.ts"
import { connectWeb, refusalOf, run } from "../web-client.fixture.ts"
import { IDRIS, MARA } from "../world.ts"

test("a reset needs its feature flag, deletes only the caller's data, and restarts their onboarding", async () => {
  const { api, setFlag, world } = await connectWeb()
  // Gives another user a thread, so that the comparison below would notice a reset that deletes
  // everyone's.
  world.threads.add({ ownerId: IDRIS.id, title: "Forecast" })
  world.library.addArtifact({ ownerId: MARA.id, name: "Notes", text: "" })
  const stored = () => [world.threads.all, world.workspaces.all, world.library.artifacts, world.agendas.all].flat()
  const ofOthers = stored().filter(({ ownerId }) => ownerId !== MARA.id)
  // filter returns a new array, so these threads can still be counted after the reset has removed
  // them from the store.
  const threads = world.threads.all.filter(({ ownerId }) => ownerId === MARA.id)

  // The refused attempt must delete nothing either, or the counts of the second attempt would be
  // too low.
  expect(await refusalOf(api.userStateReset.resetState())).toBe("ResetForbidden")
  setFlag("enable_user_state_reset", true)
  expect(await run(api.userStateReset.resetState())).toMatchObject({
    threadsDeleted: threads.length,
    messagesDeleted: threads.flatMap(({ messages }) => messages).length,
  })
  expect(stored()).toEqual(ofOthers)
  expect(await run(api.userAuth.getMe())).toMatchObject({ onboardingCompletedAt: null })
})

test("a reset keeps skills, automations and personality settings, which its confirmation doesn't list", async () => {
  const { api, setFlag, world } = await connectWeb()
  setFlag("enable_user_state_reset", true)
  world.personality.change(MARA.id, { initiative: PersonalityStep.make(3) })
  const automation = world.automations.all.find(({ ownerId }) => ownerId === MARA.id)!
  const subject = { subjectKey: "meeting", subjectLabel: "Kickoff", subjectAt: new Date(0) }
  const earlierRun = world.automations.queueRun(automation, { kind: "manual", targetAt: new Date(0), ...subject })
  // Links the run to a thread that the reset will delete.
  earlierRun.runThreadId = world.threads.add({ ownerId: MARA.id, title: "Run", isUnlisted: true }).id
  const setUp = () => [...world.skills.all, ...world.automations.all, world.personality.of(MARA.id)]
  const before = setUp()

  await run(api.userStateReset.resetState())
  expect(setUp()).toEqual(before)
  // The run itself stays, but it must not refer to a thread that no longer exists.
  expect(earlierRun.runThreadId).toBeUndefined()
})
