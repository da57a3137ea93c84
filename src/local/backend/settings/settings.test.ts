/*
 * Tests the personality and usage endpoints through web clients of two users, checking both the
 * results and that callers stay apart. The usage test writes entries straight into the world's
 * store and reads them back through the API.
 */
import { expect, test } from "vitest"
import { PersonalityStep } from "#web/api/personality/personality.ts"
import { connectWeb, refusalOf, run } from "../web-client.fixture.ts"
import { IDRIS, MARA } from "../world.ts"

test("saving the personality changes only the given scales, and only for the caller", async () => {
  const { api, clientOf } = await connectWeb()
  await run(api.personality.updatePersonalitySettings({ payload: { initiative: PersonalityStep.make(3) } }))
  // Names a different scale from the first save, so the check fails if a save replaces the record
  // instead of merging into it.
  await run(api.personality.updatePersonalitySettings({ payload: { assertiveness: PersonalityStep.make(1) } }))

  const balanced = { communicationStyle: 2, initiative: 2, assertiveness: 2, informationDepth: 2 }
  expect(await run(api.personality.getPersonalitySettings({}))).toEqual({
    ...balanced,
    initiative: 3,
    assertiveness: 1,
  })
  expect(await run(clientOf(IDRIS.id).personality.getPersonalitySettings({}))).toEqual(balanced)
})

test("the usage report sums up the caller's turns in the period, and exports them as CSV", async () => {
  const { clientOf, world } = await connectWeb()
  const { usage } = clientOf(IDRIS.id)
  // At 4 characters per token, 400 characters of prompt make 100 tokens and 40 of reply make 10.
  // The cost is 100 × 2e-6 + 10 × 10e-6 = 0.0003.
  const turn = { userId: IDRIS.id, operation: "chat", prompt: "p".repeat(400), reply: "r".repeat(40) } as const
  // Recorded before the turn of the day before, so the CSV rows below also prove the sorting.
  world.usage.record({ ...turn, operation: "automation", at: "2025-05-03T10:00:00.000Z" })
  world.usage.record({ ...turn, at: "2025-05-02T10:00:00.000Z" })
  // One second before the period, so it must not count.
  world.usage.record({ ...turn, at: "2025-04-30T23:59:59.000Z" })
  world.usage.record({ ...turn, at: "2025-05-02T10:00:00.000Z", userId: MARA.id })
  const query = { start: "2025-05-01T00:00:00.000Z", end: "2025-05-31T00:00:00.000Z" }

  const one = { tokenCount: 110, requestCount: 1 }
  expect(await run(usage.getUserUsage({ query }))).toMatchObject({
    totalTokens: 220,
    totalCost: expect.closeTo(0.0006, 8),
    totalRequests: 2,
    byModel: { "orvo-local": { tokenCount: 220, requestCount: 2 } },
    byOperation: { chat: one, automation: one },
    byDate: { "2025-05-02": { date: "2025-05-02", ...one }, "2025-05-03": one },
  })
  expect((await run(usage.exportUsage({ query }))).split("\r\n")).toEqual([
    "timestamp,model,operation,prompt_tokens,completion_tokens,total_tokens,cost_usd",
    "2025-05-02T10:00:00.000Z,orvo-local,chat,100,10,110,0.000300",
    "2025-05-03T10:00:00.000Z,orvo-local,automation,100,10,110,0.000300",
    "",
  ])
  // The first end parses to NaN and the second lies before the start. The same comparison refuses
  // both.
  for (const end of ["soon", "2025-04-01T00:00:00.000Z"]) {
    expect(await refusalOf(usage.getUserUsage({ query: { ...query, end } }))).toBe("InvalidUsagePeriod")
  }
})
