/*
 * Runs the https handler against a fake session fetch and a manual clock. `setUp` wires the real
 * upstream tracker and failure reporter to it, and collects the outgoing requests, the watchdog
 * reports and the log lines. A test passes a request to `handle`, moves the clock with `advance`
 * where time matters, and then compares what went out, what came back and what was recorded.
 */
import { expect, test } from "vitest"
import { makeTestRuntime } from "../../common/test-runtime.fixture.ts"
import { createUpstreamTracker } from "./bounded-forwarding.ts"
import { createIntercomHttpsHandler, makeHandlerFailureReporter } from "./intercom-https-handler.ts"

const MESSENGER = "https://api-iam.intercom.io/messenger/web/ping"
const BACKEND = "https://app.example/api"
/**
 * The bodies here are ASCII, so the string length equals the byte count that content-length needs.
 */
const post = (url: string, body: string) =>
  new Request(url, { method: "POST", body, headers: { "content-length": `${body.length}`, "x-kept": "1" } })

/** Without `answer`, the upstream doesn't respond until it is aborted. */
const setUp = (answer?: () => Response) => {
  const runtime = makeTestRuntime()
  const tracker = createUpstreamTracker()
  const sent: Array<Request> = []
  const reports: Array<string> = []
  const handle = createIntercomHttpsHandler({
    fetch: async (input, init) => {
      // The handler passes either a request or a URL with options, and this turns both into one
      // request. Its signal follows the one in `init`, so a test can later see whether the
      // upstream was aborted.
      sent.push(new Request(input, init))
      return (
        answer?.() ??
        new Promise((_, reject) => init?.signal?.addEventListener("abort", () => reject(init.signal?.reason)))
      )
    },
    tracker,
    onFailure: makeHandlerFailureReporter({
      ...runtime,
      report: (failureClass, host) => reports.push(`${failureClass} ${host}`),
    }),
    scheduleTimeout: runtime.scheduleTimeout,
  })
  return { ...runtime, handle, tracker, sent, reports }
}

// The encoded and the plain form of the address are both replaced, whatever the case of the key,
// up to the next `&`, so `%2Fhome` disappears too. The messenger rows expect no content-length,
// because the new body has another length. The backend row keeps its 22 bytes and its header.
test.each([
  [MESSENGER, "REFERER=ORVO%3A%2F%2Fdesktop%2Fhome&id=1", "referer=https%3A%2F%2Fapp.orvo.test&id=1", null],
  [MESSENGER, "id=1&referer=orvo://desktop/home", "id=1&referer=https://app.orvo.test", null],
  [BACKEND, "referer=orvo://desktop", "referer=orvo://desktop", "22"],
])("a post to %s of %j goes out as %j", async (url, body, expected, length) => {
  const { handle, sent } = setUp(() => new Response("made", { status: 201 }))
  const response = await handle(post(url, body))
  expect([response.status, await response.text()]).toEqual([201, "made"])
  const [request] = sent
  expect([request?.url, await request?.text()]).toEqual([url, expected])
  expect([request?.headers.get("x-kept"), request?.headers.get("content-length")]).toEqual(["1", length])
})

// Requests with a body get ten minutes instead of one, and a messenger post fails with a 502
// instead of a network error.
test.each([
  ["a read", new Request(BACKEND), 60_000, { type: "error" }, "passthrough"],
  ["an upload", post(BACKEND, "file"), 600_000, { type: "error" }, "passthrough"],
  ["a messenger post", post(MESSENGER, "id=1"), 600_000, { status: 502 }, "intercom-rewrite"],
])("%s without a response times out", async (_name, request, waitMs, expected, branch) => {
  const { advance, handle, logs } = setUp()
  const response = handle(request)
  // One millisecond before the limit nothing may have failed yet, which pins the exact wait.
  await advance(waitMs - 1)
  expect(logs).toEqual([])
  await advance(1)
  expect(await response).toMatchObject(expected)
  expect(logs).toMatchObject([{ annotations: { branch, failureClass: "AbortError" } }])
})

// The body delivers one chunk and then errors. The handler reads the whole body before it calls
// fetch, so the failure surfaces there and `sent` stays empty.
test("an upload that the page interrupts fails without reaching the session's fetch", async () => {
  const { handle, logs, sent } = setUp(() => new Response("made"))
  const body = new ReadableStream({
    start: (controller) => controller.enqueue(Uint8Array.of(7)),
    pull: (controller) => controller.error(new Error("net::ERR_ABORTED")),
  })
  // Node refuses a stream as request body unless `duplex` is set.
  const response = await handle(new Request(BACKEND, { method: "PUT", body, duplex: "half" } as RequestInit))
  expect([response.type, sent]).toEqual(["error", []])
  expect(logs).toMatchObject([{ annotations: { branch: "passthrough", failureClass: "net::ERR_ABORTED" } }])
})

test("a stream that has begun has no time limit, and is aborted upstream when the page stops reading", async () => {
  // It delivers one byte and never closes, so the response stays open for the whole test.
  const body = new ReadableStream({ start: (controller) => controller.enqueue(Uint8Array.of(7)) })
  const { advance, handle, sent, tracker } = setUp(() => new Response(body))
  const reader = (await handle(new Request(BACKEND))).body!.getReader()
  await advance(3_600_000)
  // The headers have already arrived, so this must leave the stream alone.
  tracker.abortAwaitingHeaders()
  expect([(await reader.read()).value, sent[0]?.signal.aborted]).toEqual([Uint8Array.of(7), false])
  await reader.cancel()
  expect(sent[0]?.signal.aborted).toBe(true)
})

test("every failure is reported to the watchdog, but only one per host and five seconds is logged", async () => {
  const { advance, handle, logs, reports } = setUp(() => {
    throw new Error("fetch: net::ERR_INSUFFICIENT_RESOURCES (-12)")
  })
  // The failures fall at 0, 4999, 4999 and 5000 ms. The second `a` is too early to be logged and
  // doesn't move the time of the last log, so the third `a`, exactly 5000 ms after the first, is
  // logged again. `b` has its own spacing.
  for (const [host, pause] of [
    ["a", 4999],
    ["a", 0],
    ["b", 1],
    ["a", 0],
  ] as const) {
    await handle(new Request(`https://${host}/`))
    await advance(pause)
  }
  expect(reports).toEqual(["a", "a", "b", "a"].map((host) => `net::ERR_INSUFFICIENT_RESOURCES ${host}`))
  expect(logs.map(({ annotations }) => annotations["host"])).toEqual(["a", "b", "a"])
})
