import { Effect, Stream } from "effect"
import { expect, test } from "vitest"
import { parseSseTypedBlocks } from "#contract/backend/sse-blocks.ts"
import type { SSEStreamError } from "#contract/backend/sse-stream-error.ts"
import { frames } from "#testing/scripted-server.ts"
import { parseSseEnvelopeBlocks } from "./sse-framing.ts"

type Parser = (text: Stream.Stream<string>) => Stream.Stream<unknown, SSEStreamError>

/** The events, and last the failure where there is one. */
const read = (parse: Parser, chunks: Iterable<string>) =>
  parse(Stream.fromIterable(chunks)).pipe(
    Stream.catch(({ code, message, retryable, status }) => Stream.succeed([message, code, retryable, status])),
    Stream.runCollect,
    Effect.runPromise,
  )

const NOISE = ': keepalive\n\n\n\nevent: x\ndata: {"type":"x"}\n\ndata: {broken\n\ndata:{"type":"x"}\n\n'
const event = { type: "event", data: { n: 1 } }
const token = { _tag: "token", content: "hi" }

test.each([
  ["skips what is no frame", NOISE + frames(event, { data: 1 }, "text"), [event]],
  ["skips reconnects", frames({ type: "reconnect" }, { type: "$reconnect" }, event), [event]],
  ["ends at done", frames(event, { type: "done" }, event), [event]],
  ["forgets an unfinished frame", frames(event, event).trimEnd(), [event]],
  [
    "fails after the events before",
    frames(event, { type: "error", data: "Too many", code: "rate_limited" }, event),
    [event, ["Too many", "rate_limited", true, undefined]],
  ],
  [
    "names a bare failure",
    frames({ type: "error", data: {}, code: "new" }),
    [["Server error", "unknown", true, undefined]],
  ],
])("the enveloped framing %s, however the text is cut", async (_, text, expected) => {
  expect(await read(parseSseEnvelopeBlocks, [text])).toEqual(expected)
  expect(await read(parseSseEnvelopeBlocks, text)).toEqual(expected)
})

test.each([
  ["hands on every value", NOISE + frames(token, [1], null, { type: "done" }), [token, [1], null, { type: "done" }]],
  ["skips reconnects", frames({ _tag: "$reconnect" }, { _tag: "reconnect" }, token), [token]],
  ["ends at $done", frames(token, { _tag: "$done" }, token), [token]],
  [
    "fails after the events before",
    frames(token, { _tag: "$error", message: "busy", code: "contention", retryable: false }),
    [token, ["busy", "contention", false, undefined]],
  ],
  ["names a bare failure", frames({ _tag: "$error" }), [["Server error", "unknown", true, undefined]]],
])("the tagged framing %s, however the text is cut", async (_, text, expected) => {
  expect(await read(parseSseTypedBlocks, [text])).toEqual(expected)
  expect(await read(parseSseTypedBlocks, text)).toEqual(expected)
})
