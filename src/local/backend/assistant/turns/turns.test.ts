/*
 * Tests assistant turns from the sent message to the stored reply, through the web client and once
 * through runTurn directly. Each test connects its own backend, then plans the next turn's reply
 * with the switches before sending anything. A planned stall holds a turn open so that a test can
 * rename, cancel or look on from another account before resuming it. Checks cover both the event
 * stream and what the world has stored.
 */
import { Stream } from "effect"
import { expect, test, vi } from "vitest"
import { listen, refusalOf, run } from "../../web-client.fixture.ts"
import { IDRIS } from "../../world.ts"
import { connectAssistant } from "../assistant.fixture.ts"
import { runTurn } from "./run-turn.ts"

/**
 * The double space, the blank line and the final newline are deliberate test data: the streamed
 * tokens must join to exactly this text.
 */
const reply = { text: "One  two\n\nthree four\n", title: "Counting" }
const all = <A, E>(events: Stream.Stream<A, E>) => run(Stream.runCollect(events))
/**
 * A Set keeps the order of first appearance, so many token events collapse into one entry and the
 * order of the phases can still be compared.
 */
const tagsOf = (events: ReadonlyArray<{ readonly _tag: string }>) => [...new Set(events.map(({ _tag }) => _tag))]

test("a reply is streamed, stored with the same text, counted as usage, and replayed from its start", async () => {
  const { api, params, send, switches, thread, world } = await connectAssistant()
  switches.planNextTurn({ reply })
  const events = await all(
    send("Count", { attachments: [{ contentRecordId: "a", filename: "a.md", extractedText: "" }] }),
  )

  expect(tagsOf(events)).toEqual(["generation_started", "token", "metadata", "completed", "$done"])
  expect(events.map((event) => (event._tag === "token" ? event.content : "")).join("")).toBe(reply.text)
  // The attachment was sent with an extractedText, and the stored question must come back without
  // it.
  expect(thread.messages.map(({ attachments, content }) => [content, attachments])).toEqual([
    ["Count", [{ contentRecordId: "a", filename: "a.md" }]],
    [reply.text, null],
  ])
  // The reply's own timestamp is used as both ends of the range, so the usage record must carry
  // exactly that time.
  const { createdAt } = thread.messages[1]!
  expect(world.usage.between(thread.ownerId, createdAt, createdAt)).toMatchObject([{ operation: "chat" }])
  expect(await all(Stream.unwrap(api.agent.subscribeThreadGeneration({ params })))).toEqual(events)
})

test("a thread that is created with a message gets a reply, and a title unless it was renamed", async () => {
  const { api, switches, world } = await connectAssistant()
  const heard = await listen(api.threads.subscribeUserThreadEvents({}))
  const create = async (rename?: string) => {
    // The stall keeps the turn running while the thread is renamed, so the rename comes before the
    // turn ends.
    switches.planNextTurn({ reply, stallAt: "text" })
    const params = { id: (await run(api.threads.createThread({ payload: { content: "Count" } }))).id }
    expect((await run(api.agent.activeThreadGeneration({ params }))).generationId).not.toBeNull()
    if (rename) await run(api.threads.updateThread({ params, payload: { title: rename } }))
    await vi.waitUntil(switches.isStalled)
    switches.resume()
    return world.threads.all.at(-1)!.title
  }
  expect([await create(), await create("Mine")]).toEqual(["Counting", "Mine"])
  expect((await heard(4)).at(-1)).toMatchObject({ data: { type: "thread_titled", title: "Counting" } })
})

test("cancelling ends the streams and keeps only the question; other users can't see or cancel the turn", async () => {
  const { api, clientOf, params, send, switches, thread } = await connectAssistant()
  const save = vi.fn<() => void>()
  switches.planNextTurn({ reply: { ...reply, save }, stallAt: "text" })
  // Not awaited here, because the stream ends only after the cancellation below.
  const events = all(send("Count"))
  await vi.waitUntil(switches.isStalled)
  const cancel = { payload: { threadId: thread.id } }

  const { agent: other } = clientOf(IDRIS.id)
  expect(await run(other.cancelAgentGeneration(cancel))).toEqual({ outcome: "not_active" })
  expect(await run(other.activeThreadGeneration({ params }))).toEqual({ generationId: null })
  expect(await all(Stream.unwrap(other.subscribeThreadGeneration({ params })))).toEqual([{ _tag: "$done" }])
  // The content is empty as well, so this also shows that a thread of another user is refused as
  // not found before the content matters.
  expect(await refusalOf(other.sendAgentMessage({ payload: { ...cancel.payload, content: "" } }))).toBe(
    "ThreadNotFound",
  )
  // A second message to the thread is refused while the first turn is still stalled.
  expect(await refusalOf(Stream.runDrain(send("Again")))).toBe("AIProviderUnavailable")

  expect(await run(api.agent.cancelAgentGeneration(cancel))).toEqual({ outcome: "cancelled" })
  // Resuming after the cancellation gives the turn a chance to continue, so the checks below show
  // that it neither stores the reply nor calls save.
  switches.resume()
  expect(tagsOf(await events).slice(-2)).toEqual(["canceled", "$done"])
  expect(thread.messages).toMatchObject([{ content: "Count" }])
  expect(save).not.toHaveBeenCalled()
})

test("runTurn waits for the thread's running turn, and returns how its own ended", async () => {
  const { switches, thread, world } = await connectAssistant()
  // Plans are used in order: "First" takes the failing one and "Second" the good one, although
  // both turns are requested at once.
  switches.planNextTurn({ reply, failAt: "text" })
  switches.planNextTurn({ reply })
  const endings = await Promise.all(["First", "Second"].map((content) => runTurn(world, thread, { content })))
  expect(endings).toMatchObject([{ outcome: "failed" }, { outcome: "completed", message: { content: reply.text } }])

  // The thread is removed without awaiting first, so the turn loses its thread before it can
  // finish.
  const ending = runTurn(world, thread, { content: "Third" })
  world.threads.remove(thread)
  expect(await ending).toEqual({ outcome: "canceled" })
})
