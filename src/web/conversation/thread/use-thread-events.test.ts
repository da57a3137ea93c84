// @vitest-environment happy-dom
import { expect, test, vi } from "vitest"
import { renderPageHook } from "#testing/render-app.tsx"
import { connectToScript, frames } from "#testing/scripted-server.ts"
import { stopClock, until } from "#testing/time.ts"
import type { ThreadEventFrame } from "#web/api/threads/thread-events.ts"
import { MESSAGE_END_DELAY_MS, useThreadEvents } from "./use-thread-events.ts"

/** A thread whose stream is open, with the first chunk of a message heard. */
const midMessage = async () => {
  // Headers are flushed without a body, so the stream counts as open while each test decides when
  // its frames arrive.
  const { requests } = await connectToScript(({ response }) =>
    response.writeHead(200, { "content-type": "text/event-stream" }).flushHeaders(),
  )
  const advance = stopClock()
  const onMessageEnd = vi.fn<() => void>()
  // The id contains a slash to show that it is encoded: "a/b" has to reach the server as `a%2Fb`,
  // one segment of the path.
  const page = await renderPageHook((threadId: string | null) => useThreadEvents(threadId, { onMessageEnd }), {
    props: "a/b" as string | null,
  })
  await until(() => requests.length > 0)
  const { response, url } = requests[0]!
  expect(url).toBe("/api/v1/threads/a%2Fb/events")
  const send = (data: ThreadEventFrame) => response.write(frames({ type: "event", data }))
  // No `message_start` came before this chunk, so there is no message to add it to and it is
  // dropped. The `system_event` after it is reported without a delay, and that call tells the test
  // that the chunk has been handled too.
  send({ type: "message_chunk", content: "Stray" })
  send({ type: "system_event" })
  await until(() => onMessageEnd.mock.calls.length === 1)
  onMessageEnd.mockClear()
  expect(page.result.current.streamingMessage).toBeNull()

  send({ type: "message_start", messageId: "a" })
  send({ type: "message_chunk", content: "Hel" })
  await until(() => page.result.current.streamingMessage?.content === "Hel")
  return { ...page, advance, onMessageEnd, requests, response, send }
}

test("a message is gathered from its chunks, and reported shortly after its end", async () => {
  const { advance, onMessageEnd, result, send } = await midMessage()
  send({ type: "message_chunk", content: "lo" })
  send({ type: "message_end" })
  await until(() => !result.current.isStreaming)
  // One millisecond before the delay is over, the finished message is still shown and nothing has
  // been reported. The next millisecond does both.
  await advance(MESSAGE_END_DELAY_MS - 1)
  expect([result.current.streamingMessage, onMessageEnd.mock.calls]).toEqual([{ id: "a", content: "Hello" }, []])
  await advance(1)
  expect([result.current.streamingMessage, onMessageEnd.mock.calls]).toEqual([null, [[]]])
})

test("the end of one message doesn't clear the next", async () => {
  const { advance, onMessageEnd, result, send } = await midMessage()
  send({ type: "message_end" })
  // "b" begins before the timer of "a" fires, so that timer finds `isStreaming` true and leaves
  // the message alone, but still reports the end of "a".
  send({ type: "message_start", messageId: "b" })
  await until(() => result.current.streamingMessage?.id === "b")
  await advance(MESSAGE_END_DELAY_MS)
  expect([result.current.streamingMessage?.id, onMessageEnd.mock.calls]).toEqual(["b", [[]]])
})

test("each message is reported after its own end, also if two end close together", async () => {
  const { advance, onMessageEnd, result, send } = await midMessage()
  send({ type: "message_end" })
  await until(() => !result.current.isStreaming)
  // "a" ends at 0 ms and "b" at 250 ms. At 300 ms the first timer finds two ended messages, so it
  // reports one and keeps "b". The second fires at 550 ms and clears it.
  await advance(MESSAGE_END_DELAY_MS - 50)
  send({ type: "message_start", messageId: "b" })
  await until(() => result.current.isStreaming)
  send({ type: "message_end" })
  await until(() => !result.current.isStreaming)
  await advance(50)
  expect([result.current.streamingMessage?.id, onMessageEnd.mock.calls.length]).toEqual(["b", 1])
  await advance(MESSAGE_END_DELAY_MS)
  expect([result.current.streamingMessage, onMessageEnd.mock.calls.length]).toEqual([null, 2])
})

test("a closed stream ends the streaming and is opened again, and leaving the thread forgets the message", async () => {
  const { advance, onMessageEnd, rerender, requests, response, result } = await midMessage()
  response.end()
  await until(() => !result.current.isStreaming)
  // This is the `firstMs` of the retry policy. No `message_end` was sent, so the one report comes
  // from the stream's reopening.
  await advance(1000)
  await until(() => requests.length === 2 && onMessageEnd.mock.calls.length === 1)
  // No timer is running that could clear "Hel", so only the change of thread can remove it.
  rerender(null)
  expect(result.current.streamingMessage).toBeNull()
})
