/*
 * Tests practice calls through the web client, from the request to the resulting state and
 * messages. The first test walks one call from start to end; the second checks who gets no call.
 */
import { expect, test } from "vitest"
import type { PracticeCallAction } from "#web/api/desktop/practice-call.ts"
import { connectWeb, refusalOf, run } from "../web-client.fixture.ts"
import { IDRIS } from "../world.ts"

test("a practice call waits for the first step that isn't done, and ends only once", async () => {
  const { practiceCall, threads } = (await connectWeb()).api
  const { sessionId, threadId } = await run(practiceCall.startPracticeCall({ payload: { firstMessage: "Show me" } }))
  const params = { threadId }
  const record = (action: PracticeCallAction) =>
    run(practiceCall.recordPracticeCallAction({ params, payload: { action } }))

  // The first action done isn't the first one in the declared order, so `waitingFor` must name the
  // earliest gap and not simply the next step.
  expect(await record("panel_opened")).toMatchObject({ waitingFor: "brought_on", orvoBroughtOn: false })
  expect(await record("brought_on")).toMatchObject({ waitingFor: "help_me_respond", orvoBroughtOn: true })
  expect(await record("help_me_respond")).toMatchObject({ waitingFor: "asked" })
  expect(await record("asked")).toMatchObject({ waitingFor: "ended", ended: false })

  // An effect does nothing until it is run, so running this one twice sends the request twice, as
  // a retrying client would.
  const end = practiceCall.endPracticeCall({ params, payload: { label: "End practice call" } })
  await run(end)
  expect(await run(end)).toEqual({ sessionId, ended: true, orvoBroughtOn: true, waitingFor: null })
  const { items } = await run(threads.listMessages({ params: { id: threadId }, query: {} }))
  // The label appears once although the call was ended twice.
  expect(items.map(({ content }) => content)).toEqual(["Show me", "End practice call"])
})

test("ordinary threads and other users' practice threads have no practice call", async () => {
  const { api, clientOf, world } = await connectWeb()
  const others = await run(clientOf(IDRIS.id).practiceCall.startPracticeCall({ payload: { firstMessage: "Show me" } }))
  // The first thread belongs to the caller but has no call; the second has a call but belongs to
  // Idris.
  for (const threadId of [world.threads.all[0]!.id, others.threadId]) {
    const params = { threadId }
    expect(await run(api.practiceCall.getPracticeCallForThread({ params }))).toBeNull()
    const end = api.practiceCall.endPracticeCall({ params, payload: { label: "End" } })
    expect(await refusalOf(end)).toBe("PracticeCallNotFound")
  }
})
