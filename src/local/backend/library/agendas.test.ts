import { randomUUID } from "node:crypto"
import { expect, onTestFinished, test, vi } from "vitest"
import { connectWeb, refusalOf, run } from "../web-client.fixture.ts"
import { IDRIS, MARA } from "../world.ts"
import { AGENDA_FINISHING_MS } from "./agenda-phases.ts"

const withMeeting = async () => {
  const connection = await connectWeb()
  const { world } = connection
  const threadId = world.threads.add({ ownerId: MARA.id, title: "Review" }).id
  const about = { ownerId: MARA.id, threadId, title: "Review" }
  return {
    ...connection,
    threadId,
    save: (...topics: Array<string>) => world.agendas.save({ ...about, topics: topics.map((text) => ({ text })) }),
    startCall: () => world.calls.addBotSession({ ...about, link: "https://zoom.us/j/1", platform: "zoom" }),
  }
}

test("an agenda follows its thread's call, also when that is joined again, and keeps its marks when it is rewritten", async () => {
  const { save, startCall, world } = await withMeeting()
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] })
  onTestFinished(() => void vi.useRealTimers())
  const agenda = save("Price")
  const call = startCall()
  expect(agenda).toMatchObject({ phase: "live", revision: 2, sourceSessionId: call.id })

  world.agendas.markCovered(agenda, agenda.topics[0]!.id, "Agreed")
  save("Price", "Dates")
  expect(agenda.topics).toMatchObject([{ covered: true, outcome: "Agreed" }, { origin: "agentLive" }])

  world.calls.end(call)
  expect(agenda.phase).toBe("finishing")
  vi.advanceTimersByTime(AGENDA_FINISHING_MS)
  expect(agenda.phase).toBe("final")
  const again = startCall()
  expect(agenda).toMatchObject({ phase: "live", sourceSessionId: again.id })
})

test("a thread has no agenda at first; one that is made during the call is live at once, and only its owner's", async () => {
  const { api, clientOf, save, startCall, threadId } = await withMeeting()
  const params = { threadId }
  expect(await run(api.meetingAgendas.getMeetingAgenda({ params }))).toBeNull()
  startCall()
  save("Price")
  expect((await run(api.meetingAgendas.getMeetingAgenda({ params })))?.phase).toBe("live")
  expect(await refusalOf(clientOf(IDRIS.id).meetingAgendas.getMeetingAgenda({ params }))).toBe("AgendaNotFound")
})

test("quick marks may share a revision; a repeated operation and a mark behind the tracker are refused", async () => {
  const { api, save, threadId, world } = await withMeeting()
  const agenda = save("Price", "Dates")
  const [price, dates] = agenda.topics.map(({ id }) => id) as [string, string]
  const mark = (entryId: string, covered: boolean, operationId: string = randomUUID()) =>
    api.meetingAgendas.setMeetingAgendaCoverage({
      params: { threadId, entryId },
      payload: { covered, expectedRevision: 1, operationId },
    })

  const operationId = randomUUID()
  await run(mark(price, true, operationId))
  expect((await run(mark(price, false))).revision).toBe(3)
  await expect(run(mark(price, true, operationId))).rejects.toMatchObject({ reason: "operation_reused" })

  for (const entryId of [price, dates]) world.agendas.markCovered(agenda, entryId)
  expect(agenda.topics.map(({ covered }) => covered)).toEqual([false, true])
  await expect(run(mark(dates, false))).rejects.toMatchObject({ reason: "stale_revision" })
})
