// @vitest-environment happy-dom
import { expect, test, vi } from "vitest"
import { recordConsole } from "#testing/page.ts"
import { stopClock } from "#testing/time.ts"
import { installDictationDevices } from "../dictation.fixture.ts"
import { unavailable } from "./dictation-failed.ts"
import { type DictationEnd, startDictationStreamSession } from "./dictation-stream-session.ts"
import { makeDictationTicketCache } from "./dictation-ticket-cache.ts"

const FINISH = '{"type":"finish"}'

const numberedTickets = () => {
  let count = 0
  return vi.fn<() => Promise<string>>(async () => `ticket-${++count}`)
}

const startSession = (request: () => Promise<string> = numberedTickets()) => {
  const advance = stopClock()
  const warnings = recordConsole("warn")
  const devices = installDictationDevices()
  const ends: Array<DictationEnd> = []
  const session = startDictationStreamSession(
    { tickets: makeDictationTicketCache(request) },
    { onListening: () => {}, onStopping: () => {}, onTranscript: () => {}, onEnd: (end) => ends.push(end) },
  )
  return { ...devices, advance, ends, session, warnings }
}

const startListening = async () => {
  const started = startSession()
  started.allow()
  await started.advance(0)
  return { ...started, socket: started.sockets[0]! }
}

test.each([
  [10_000, "ticket-1"],
  [25_000, "ticket-2"],
])("a ticket that was prefetched %i ms ago gives %s, once", async (age, expected) => {
  let time = 0
  const cache = makeDictationTicketCache(numberedTickets(), () => time)
  cache.warm()
  cache.warm()
  time = age
  expect((await cache.take()).websocketUrl).toBe(expected)
  expect((await cache.take()).websocketUrl).not.toBe(expected)
})

test("after a failed prefetch the next one waits five seconds, but a start doesn't", async () => {
  const advance = stopClock()
  const request = vi.fn<() => Promise<string>>(() => Promise.reject(unavailable("DictationRateLimited")))
  const cache = makeDictationTicketCache(request)
  for (const [wait, requests] of [
    [0, 1],
    [3000, 1],
    [2000, 2],
  ] as const) {
    await advance(wait)
    cache.warm()
    expect(request).toHaveBeenCalledTimes(requests)
  }
  await advance(0)
  await expect(cache.take()).rejects.toMatchObject({ reason: "DictationRateLimited" })
  expect(request).toHaveBeenCalledTimes(3)
})

test("a stop before the ticket arrives still sends all audio in order, and keeps what is heard within the grace", async () => {
  const ticket = Promise.withResolvers<string>()
  const { advance, allow, ends, recorders, session, sockets, track } = startSession(() => ticket.promise)
  allow()
  await advance(0)
  for (const audio of ["one", "", "two"]) recorders[0]!.record(audio)
  session.stop()
  await advance(0)
  expect(track.isLive).toBe(false)

  ticket.resolve("ticket")
  await advance(0)
  const socket = sockets[0]!
  expect(socket.sent).toEqual([])
  socket.emit("open")
  expect(socket.sent).toEqual(["one", "two", "last", FINISH])
  socket.hear("Call", true)
  socket.emit("message", { data: "{" })
  socket.hear("Ida", false)
  socket.hear("Ada", false)
  await advance(2000)
  socket.hear("too late", true)
  expect(ends).toEqual([{ transcript: "Call Ada", failure: null }])
  expect(socket.isClosed).toBe(true)
})

test("a stop during the microphone prompt ends at once, and a late permission leaves no microphone open", async () => {
  const { advance, allow, ends, session, sockets, track } = startSession()
  session.stop()
  expect(ends).toEqual([{ transcript: "", failure: null }])
  allow()
  await advance(0)
  expect([track.isLive, sockets.length, ends.length]).toEqual([false, 0, 1])
})

test("a ticket that aged during the microphone prompt is replaced", async () => {
  const { advance, allow, session, sockets } = startSession()
  await advance(21_000)
  allow()
  await advance(0)
  expect(sockets.map(({ url }) => url)).toEqual(["ticket-2"])
  session.abandon()
})

type Listening = Awaited<ReturnType<typeof startListening>>

test.each<[string, (run: Listening) => unknown]>([
  ["connection closed 1000", ({ socket }) => (socket.emit("open"), socket.emit("close", { code: 1000 }))],
  ["connection timed out", ({ advance }) => advance(10_000)],
  ["recorder error", ({ recorders }) => recorders[0]!.dispatchEvent(new Event("error"))],
])("a run fails with %j, keeps its words and releases the microphone", async (reason, fail) => {
  const run = await startListening()
  run.socket.hear("Call Ada", false)
  await fail(run)
  await run.advance(0)
  expect(run.ends).toEqual([{ transcript: "Call Ada", failure: "unavailable" }])
  expect(run.warnings).toContainEqual(["Dictation: session failed", { failure: "unavailable", reason }])
  expect([run.track.isLive, run.socket.isClosed]).toEqual([false, true])
})

test.each<[string, (run: Listening) => unknown]>([
  ["after five minutes", ({ advance }) => advance(300_000)],
  ["when the microphone is unplugged", ({ track }) => track.dispatchEvent(new Event("ended"))],
])("a run finishes by itself %s", async (_, happen) => {
  const run = await startListening()
  run.socket.emit("open")
  await happen(run)
  await run.advance(0)
  expect(run.socket.sent).toEqual(["last", FINISH])
  run.socket.emit("close", { code: 1005 })
  await run.advance(0)
  expect(run.ends).toEqual([{ transcript: "", failure: null }])
})

test.each([
  ["cancel", true, ['{"type":"cancel"}']],
  ["cancel", false, []],
  ["abandon", true, []],
] as const)("%s with an open socket (%s) sends %j and reports no end", async (operation, isOpen, sent) => {
  const { advance, ends, session, socket, track } = await startListening()
  if (isOpen) socket.emit("open")
  session[operation]()
  await advance(0)
  expect([socket.sent, ends, track.isLive, socket.isClosed]).toEqual([sent, [], false, true])
})
