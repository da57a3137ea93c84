/*
 * Feeds the subscriber scripted responses on a test clock and checks what it passes on, logs and
 * requests next. `setUp` starts it at once, so the first request belongs to the first reply, and a
 * test moves time forward to reach timeouts and retries. The random factor is fixed at 0.5, which
 * makes each retry delay exactly half of its limit: 500 ms after the first failure.
 */
import { Effect } from "effect"
import { expect, onTestFinished, test } from "vitest"
import { makeOpenResponse, makeScriptedFetch, type Reply } from "../../common/fetch.fixture.ts"
import { makeTestRuntime } from "../../common/test-runtime.fixture.ts"
import { createReconnectBackoff } from "./reconnect-backoff.ts"
import { makeSessionEventsSubscriber, type SessionEventsSubscriberDeps } from "./session-events-subscriber.ts"

const EVENT = { _tag: "signed_out", userId: "mara", emittedAt: "then" }
const block = (value: unknown) => `data: ${JSON.stringify(value)}\n\n`

const setUp = (replies: Array<Reply>, overrides: Partial<SessionEventsSubscriberDeps> = {}) => {
  const runtime = makeTestRuntime()
  const transport = makeScriptedFetch(...replies)
  const signals: Array<unknown> = []
  const recoveries: Array<void> = []
  const subscriber = makeSessionEventsSubscriber({
    baseUrl: "https://app.test",
    appVersion: "1.2.3",
    getToken: () => "t",
    refreshToken: () => Effect.succeed(null),
    onSignal: (event) => void signals.push(event),
    onRecovered: () => void recoveries.push(undefined),
    fetch: transport.fetch,
    runFork: runtime.runFork,
    backoff: createReconnectBackoff({ random: () => 0.5, scheduleTimeout: runtime.scheduleTimeout }),
    ...overrides,
  })
  subscriber.start()
  onTestFinished(subscriber.stop)
  return { ...runtime, ...transport, subscriber, signals, recoveries }
}

// The numbers are the expected events and warnings. Blocks with an `event:` line, without a space
// after `data:` or with broken JSON are skipped silently, and so is one without its closing blank
// line. Well-formed JSON that is no session event gives a warning, as the two such frames before
// the valid event do. Nothing after a `$done` or `$error` frame is read.
test.each<[string, string, number, number]>([
  ["an event after a keep-alive", `: keepalive\n\n${block(EVENT)}`, 1, 0],
  ["other kinds of block", `event: x\n${block(EVENT)}data:${JSON.stringify(EVENT)}\n\ndata: {\n\n`, 0, 0],
  ["an unfinished block", block(EVENT).trimEnd(), 0, 0],
  [
    "hints to reconnect",
    [{ type: "reconnect" }, { type: "$reconnect" }, { _tag: "$reconnect" }].map(block).join(""),
    0,
    0,
  ],
  ["frames that are no events", [{ type: "done" }, { _tag: "signed_out" }, EVENT].map(block).join(""), 1, 2],
  ["an event on each side of the end", [EVENT, { _tag: "$done" }, EVENT].map(block).join(""), 1, 0],
  ["an event on each side of an error", [EVENT, { _tag: "$error" }, EVENT].map(block).join(""), 1, 0],
])("reads %s", async (_, text, events, warnings) => {
  const { advance, logged, signals } = setUp([new Response(text)])
  await advance(0)
  expect([signals, logged("invalid_signal").length]).toEqual([Array.from({ length: events }, () => EVENT), warnings])
})

test("joins a block that comes in pieces, and reads on after its listener threw", async () => {
  const stream = makeOpenResponse()
  // The listener throws a `SyntaxError` for each event. Two logged throws and no drop show that
  // the split block was joined and that the stream outlived the first throw.
  const { advance, logged } = setUp([stream.response], { onSignal: () => JSON.parse("{") })
  for (const piece of [block(EVENT).slice(0, 20), block(EVENT).slice(20), block(EVENT)]) stream.write(piece)
  await advance(0)
  expect([logged("consumer_threw").length, logged("dropped")]).toEqual([2, []])
})

const failed = (what: string) => ({ error: expect.stringContaining(what), code: "network_error", status: null })

// The number is the time until the failure is logged. The 502 has a body that never ends, so
// reading it for the log uses up 30,000 ms before the refusal is reported. An error frame whose
// message isn't a string loses its code and is reported as unknown.
test.each<[Reply, number, object]>([
  [new Error("offline"), 0, failed("Session-events stream request failed")],
  ["hang", 30_000, failed("Session-events stream connect timed out")],
  [makeOpenResponse().response, 45_000, failed("Session-events stream went idle")],
  [new Response("no", { status: 401 }), 0, { error: "Session-events stream refused", status: 401 }],
  [makeOpenResponse(502).response, 30_000, { status: 502 }],
  [
    new Response(block({ _tag: "$error", code: "rate_limited", retryable: false })),
    0,
    { error: "Server error", code: "rate_limited" },
  ],
  [new Response(block({ _tag: "$error", code: "rate_limited", message: 1 })), 0, { code: "unknown" }],
])("failure %# aborts the request and is followed by another", async (reply, afterMs, annotations) => {
  const { advance, logged, sent } = setUp([reply])
  await advance(afterMs)
  expect(logged("dropped")).toMatchObject([{ level: "Warn", annotations: { ...annotations, attempt: 0 } }])
  // The retry comes after 500 ms. The first request must be aborted by then, while the second is
  // still under way.
  await advance(500)
  expect(sent.map(({ signal }) => signal?.aborted)).toEqual([true, false])
})

test("keep-alives keep a silent stream open", async () => {
  const stream = makeOpenResponse()
  const { advance, logged } = setUp([stream.response])
  await advance(44_000)
  stream.write(": keepalive\n\n")
  // The stream has now been open for 88,000 ms, well over the idle limit of 45,000, but never
  // silent for longer than 44,000.
  await advance(44_000)
  expect(logged("dropped")).toEqual([])
})

test("the retry delay grows to its maximum, and only a connection that lasted resets it", async () => {
  const lasting = makeOpenResponse()
  const { advance, sent } = setUp([...Array.from({ length: 7 }, () => new Response("")), lasting.response])
  const expectNextAfter = async (ms: number) => {
    const before = sent.length
    // Checks one millisecond before the delay ends and again at its end, so a retry that is early
    // or late fails the test.
    await advance(ms - 1)
    expect(sent).toHaveLength(before)
    await advance(1)
    expect(sent).toHaveLength(before + 1)
  }
  // These are halves of the limits 1000, 2000, 4000, 8000, 16,000 and then twice the maximum of
  // 30,000. The seven empty responses end at once, so none of them resets the delay.
  for (const ms of [500, 1000, 2000, 4000, 8000, 15_000, 15_000]) await expectNextAfter(ms)
  // Exactly the time that a connection must last, so the next delay is back at 500 ms.
  await advance(10_000)
  lasting.break(new Error("reset"))
  await expectNextAfter(500)
})

test.each([
  ["once after it has lasted", [11_000, 5000], 1],
  ["not while it may soon drop again", [5000, 4000], 0],
])("reports a new connection as recovered %s", async (_, keepAlivesAfterMs, expected) => {
  const [first, second] = [makeOpenResponse(), makeOpenResponse()]
  const { advance, recoveries } = setUp([first.response, second.response])
  // The first connection lasts long enough to reset the delay, so the second opens 500 ms after
  // the break. Its keep-alives come after 11 and 16 seconds in one case, and after 5 and 9 in the
  // other, where the 10 seconds aren't reached.
  await advance(20_000)
  first.write(": keepalive\n\n")
  await advance(0)
  first.break(new Error("reset"))
  await advance(500)
  for (const ms of keepAlivesAfterMs) {
    await advance(ms)
    second.write(": keepalive\n\n")
  }
  await advance(0)
  expect(recoveries).toHaveLength(expected)
})

test("waits for a token, connects once however often it is started, and doesn't reconnect once stopped", async () => {
  // The first attempt finds no token, and refreshing gives null as well, so the request is sent
  // only by the retry after 500 ms.
  const tokens = [null, "fresh"]
  const { advance, sent, subscriber } = setUp([makeOpenResponse().response], { getToken: () => tokens.shift() ?? null })
  subscriber.start()
  await advance(500)
  subscriber.stop()
  // With a token available again, only the stop can be the reason that no further request follows.
  tokens.push("another")
  await advance(120_000)
  expect(sent).toMatchObject([
    {
      url: "https://app.test/api/v1/session-events/stream",
      headers: { authorization: "Bearer fresh", accept: "text/event-stream", "x-client-version": "1.2.3" },
      signal: { aborted: true },
    },
  ])
})
