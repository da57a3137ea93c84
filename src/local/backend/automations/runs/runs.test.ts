/*
 * Tests what becomes of a run, from its start to the posts, retry cards, badges and threads that
 * the user is left with, and which runs the schedule starts by itself. Each test opens a
 * connection through the fixture, acts mostly through the API and looks into the world for what
 * the API doesn't show. The assistant's switches stall or fail the next turn, so they have to be
 * set before the run starts. Time is moved by hand where the schedule matters.
 */
import { expect, test, vi } from "vitest"
import type { AutomationCreate } from "#web/api/automations/automation-requests.ts"
import { MINUTE_MS } from "../../time.ts"
import { listen, refusalOf, run } from "../../web-client.fixture.ts"
import { MARA } from "../../world.ts"
import { connectAutomations, PELLOWBY } from "../automations.fixture.ts"
import { checkSchedule } from "./schedule.ts"

const withAutomation = async (fields: Partial<AutomationCreate> = {}) => {
  const connection = await connectAutomations()
  const { automations, create, world } = connection
  const params = { id: (await create(fields)).id }
  return {
    ...connection,
    params,
    switches: world.assistant.switches,
    // Returns the request without sending it, so that a test can pass it to run or, if it expects
    // an error, to refusalOf.
    runNow: () => automations.runNow({ params, payload: { reference: PELLOWBY } }),
    summary: () => run(automations.getAutomation({ params })),
    // Looks in the world instead of the API, so it also finds unlisted threads. A deleted thread
    // gives undefined.
    threadOf: (id: string | undefined) => world.threads.all.find((thread) => thread.id === id),
  }
}

test("a run goes from queued to running to its end, and posts the assistant's reply in the meeting's thread", async () => {
  const { api, automations, params, runNow, summary, switches, threadOf, untilEnded, world } = await withAutomation({
    postTarget: "subject",
  })
  const events: Array<unknown> = []
  world.on("threads", (event) => event.type === "automation_run" && events.push(event))
  // The stall holds the turn open, which leaves time to look at the run while it is running.
  switches.planNextTurn({ stallAt: "text", reply: { text: "**Ines** is coming.\n\nAsk about seats." } })
  // This automation needs to be told which meeting to run for. The refused request leaves no trace
  // in the events checked below.
  expect(await refusalOf(automations.runNow({ params, payload: {} }))).toBe("AutomationsSubjectNeeded")

  const queued = await run(runNow())
  expect(queued).toMatchObject({ kind: "manual", attempt: 1, subjectLabel: "Pellowby Foods: renewal" })
  // Without a start time the run counts as queued, not as running.
  expect(queued.attemptStartedAt).toBeUndefined()
  await vi.waitUntil(switches.isStalled)
  expect(await summary()).toMatchObject({ badge: "running", running: true, unread: false })
  expect(await refusalOf(runNow())).toBe("AutomationsRunInProgress")

  switches.resume()
  const ended = await untilEnded()
  // Only the first line of the reply is kept, without its asterisks.
  const ending = { outcome: "succeeded", summary: "Ines is coming." }
  expect(await summary()).toMatchObject({ badge: "on", unread: true, lastRun: ending })
  expect(events).toMatchObject([{ phase: "started" }, { phase: "started" }, { phase: "ended", ending }])
  // The run's own thread holds the instructions and the reply. The meeting's thread gets a
  // separate message with the same content.
  expect(threadOf(ended.runThreadId)!.messages.map(({ role }) => role)).toEqual(["user", "assistant"])
  expect(
    await run(api.threads.resolveMeetingThreadsByAnchor({ query: { calendarEventId: [PELLOWBY] } })),
  ).toMatchObject([{ threadId: ended.threadId }])
  const posted = { id: ended.messageId, postedBy: { runId: ended.id, nameAtPosting: "Brief me" } }
  expect(threadOf(ended.threadId)!.messages.at(-1)).toMatchObject(posted)
  const listed = (await run(api.threadNav.getThreadNav({ query: {} }))).recents.map(({ id }) => id)
  expect(listed).toContain(ended.threadId)
  expect(listed).not.toContain(ended.runThreadId)
  expect(world.usage.between(MARA.id, "2026", "2027").at(-1)!.operation).toBe("automation")

  await run(automations.markRunOpened({ params: { runId: ended.id } }))
  expect((await summary()).unread).toBe(false)
  await run(automations.removeAutomation({ params }))
  // Deleting the automation takes its runs and their threads along, but the message in the
  // meeting's thread stays.
  expect(await refusalOf(automations.getRun({ params: { runId: ended.id } }))).toBe("AutomationsNotFound")
  expect(threadOf(ended.runThreadId)).toBeUndefined()
  expect(threadOf(ended.threadId)!.messages.at(-1)).toMatchObject(posted)
})

test("a failed run posts a retry card, and a retry is another attempt of the same run in the same thread", async () => {
  // The required connector isn't connected yet, so the first attempt fails before the assistant is
  // asked.
  const { automations, runNow, summary, switches, threadOf, untilEnded, world } = await withAutomation({
    connectors: ["notion"],
    requiredConnectors: ["notion"],
  })
  const { id: runId } = await run(runNow())
  const retry = async () => {
    expect((await run(automations.rerun({ params: { runId }, payload: {} }))).endedAt).toBeUndefined()
    return untilEnded()
  }
  expect(await untilEnded()).toMatchObject({ failureCode: "connector_missing", summary: "connector missing: notion" })
  expect((await summary()).badge).toBe("failed")

  // With the connector in place the second attempt gets past that check, and the planned failure
  // now hits the turn itself.
  world.connectors.connect(MARA, "notion", [])
  switches.planNextTurn({ failAt: "text" })
  expect(await retry()).toMatchObject({ id: runId, attempt: 2, attemptBase: 1, failureCode: "attempts_exhausted" })
  // The plan covered one turn only, so the third attempt succeeds.
  const { threadId, ...succeeded } = await retry()
  expect(succeeded).toMatchObject({ attempt: 3, outcome: "succeeded" })
  // The code of the earlier failure must not stay on a run that succeeded.
  expect(succeeded.failureCode).toBeUndefined()
  // One thread holds all three posts. Each retry completes the run's cards, so none is left
  // pending, and the result itself has no card.
  expect(threadOf(threadId)!.messages.map(({ actions }) => actions)).toMatchObject([
    [{ kind: "reconnect", connector: "notion", status: "completed" }],
    [{ kind: "retry", title: "Couldn't finish", status: "completed" }],
    null,
  ])
  // Rerunning a run that succeeded changes nothing: it stays at attempt 3.
  expect(await run(automations.rerun({ params: { runId }, payload: {} }))).toMatchObject({
    attempt: 3,
    outcome: "succeeded",
  })
})

test("a run that takes eight minutes is stopped and fails, and its late reply is never posted", async () => {
  const { runNow, switches, threadOf, untilEnded, world } = await withAutomation()
  // The spy has to be in place before the run starts, or the call that sets the limit isn't
  // recorded.
  const after = vi.spyOn(world, "after")
  switches.planNextTurn({ stallAt: "text" })
  await run(runNow())
  await vi.waitUntil(switches.isStalled)
  // Finds the limit's timer by its duration and calls it directly, so the test doesn't have to
  // wait or move the clock.
  const [, reachLimit] = after.mock.calls.find(([ms]) => ms === 8 * MINUTE_MS)!
  reachLimit()
  const ended = await untilEnded()
  // The stalled turn is released only after the run has ended, which makes its reply a late one.
  switches.resume()
  expect(ended).toMatchObject({ outcome: "failed", failureCode: "generation_failed", summary: "ran out of time" })
  // The match also covers the number of messages, so a late reply would show up here as a second
  // one.
  expect(threadOf(ended.threadId)!.messages).toMatchObject([{ actions: [{ kind: "retry", title: "Ran out of time" }] }])
  expect(threadOf(ended.runThreadId)!.messages.map(({ role }) => role)).toEqual(["user"])
})

test("a result is also posted to Slack if the automation may use that connector", async () => {
  const { automations, params, runNow, untilEnded, world } = await withAutomation()
  world.connectors.connect(MARA, "slack", [])
  // The first run shows that a connected Slack account isn't enough: the count stays the same
  // until the automation lists the connector.
  const before = world.chat.posted.length
  await run(runNow())
  await untilEnded()
  expect(world.chat.posted).toHaveLength(before)

  await run(automations.changeAutomation({ params, payload: { connectors: ["slack"] } }))
  await run(runNow())
  await untilEnded()
  // The category is "prep" because the run comes before the meeting; after it, the category would
  // be "call_summary".
  expect(world.chat.posted.slice(before)).toMatchObject([
    { category: "prep", title: "Brief me: Pellowby Foods: renewal" },
  ])
  expect((await run(automations.listToolsUsed({ params }))).connectors).toContain("slack")
})

test("a deleted origin thread is replaced by a new one, which is also used for later runs", async () => {
  const { automations, params, runNow, summary, untilEnded, world } = await withAutomation()
  const origin = world.threads.add({ ownerId: MARA.id, title: "Origin" })
  await run(automations.changeAutomation({ params, payload: { postTarget: "origin", originThreadId: origin.id } }))
  // Removed only after the automation points to it, so that originThreadId leads nowhere when the
  // run posts.
  world.threads.remove(origin)
  await run(runNow())
  const first = await untilEnded()
  await run(runNow())
  // The first run stores the new thread on the automation. The second finds it there and has
  // nothing to replace.
  expect([first, await untilEnded()]).toMatchObject([
    { replacedOrigin: true },
    { replacedOrigin: false, threadId: first.threadId },
  ])
  expect((await summary()).description.targetThread).toEqual({ id: first.threadId, title: "Brief me" })
})

test("an automation that is deleted during a run posts nothing", async () => {
  const { api, automations, params, runNow, switches, world } = await withAutomation()
  const before = world.threads.all.length
  switches.planNextTurn({ stallAt: "text" })
  await run(runNow())
  await vi.waitUntil(switches.isStalled)
  await run(automations.removeAutomation({ params }))
  // Listening starts after the removal, so the events of the removal itself aren't heard.
  const heard = await listen(api.threads.subscribeUserThreadEvents({}))
  switches.resume()
  await run(automations.listAutomations({}))
  // Serves as a marker: if the released turn had posted something, that event would be heard
  // before this one.
  world.threads.listChanged(MARA.id, true)
  expect(await heard(1)).toMatchObject([{ data: { type: "thread_list_changed", workspaceListChanged: true } }])
  // The run's own thread is gone again, and no thread was made for a post.
  expect(world.threads.all).toHaveLength(before)
})

test("an automation runs once for each meeting, but not while it is off or after the late tolerance", async () => {
  const { advance, automations, create, untilEnded, world } = await connectAutomations()
  world.calendar.meetings.length = 0
  // Runs are due 30 minutes before each meeting, so at minutes -20, 30, 90, 150 and 210 of the
  // test.
  for (const [title, startsInMinutes] of Object.entries({ past: 10, due: 60, off: 120, late: 180, gone: 240 })) {
    world.calendar.addMeeting(MARA, { title, startsInMinutes })
  }
  const params = { id: (await create()).id }
  const pass = (minutes: number) => {
    advance(minutes * MINUTE_MS)
    checkSchedule(world)
  }

  // The passes are at minutes 29, 30, 31, 91, 176 and 210. The one at 31 must not start the run of
  // "due" again. "off" falls due at 90, while the automation is disabled, and "late" is found 26
  // minutes after its time.
  pass(29)
  expect(world.automations.runs).toEqual([])
  pass(1)
  pass(1)
  await untilEnded()
  await run(automations.disableAutomation({ params }))
  pass(60)
  await run(automations.enableAutomation({ params }))
  pass(85)
  pass(34)
  // The last pass has queued the run of "gone", but its attempt hasn't begun, so the attempt finds
  // the meeting missing.
  world.calendar.removeMeeting(world.calendar.meetings.at(-1)!)
  await untilEnded()

  const first = await run(automations.listRuns({ params, query: { limit: 2 } }))
  const rest = await run(automations.listRuns({ params, query: { limit: 2, cursor: first.nextCursor } }))
  // No further page means no fourth run: "past" and "off" never got one.
  expect(rest.nextCursor).toBeUndefined()
  expect([...first.runs, ...rest.runs]).toMatchObject([
    { subjectLabel: "gone", failureCode: "subject_not_identified" },
    { subjectLabel: "late", failureCode: "not_started_in_time" },
    { subjectLabel: "due", kind: "scheduled", outcome: "succeeded", targetAt: new Date("2026-03-10T09:30:00Z") },
  ])
})

test("adding a meeting sets the timer for its run", async () => {
  const { advance, create, untilEnded, world } = await connectAutomations()
  await create()
  // The run is due 30 minutes before the meeting, so 20 milliseconds from now. This test never
  // calls checkSchedule itself; the timer has to start the run.
  world.calendar.addMeeting(MARA, { title: "Soon", startsInMinutes: 30 + 20 / MINUTE_MS })
  expect(world.automations.runs).toEqual([])
  advance(20)
  expect(await untilEnded()).toMatchObject({ subjectLabel: "Soon", outcome: "succeeded" })
})

test("a removed member's automations don't run", async () => {
  const { advance, create, world } = await connectAutomations()
  world.calendar.addMeeting(MARA, { title: "due", startsInMinutes: 60 })
  await create()
  world.people.endAccess(MARA.id)
  // Reaches the moment at which the run would be due, so only the owner's lost access can keep it
  // from starting.
  advance(30 * MINUTE_MS)
  checkSchedule(world)
  expect(world.automations.runs).toEqual([])
})
