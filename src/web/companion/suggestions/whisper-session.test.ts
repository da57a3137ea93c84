// @vitest-environment happy-dom
import { expect, test, vi } from "vitest"
import { renderPageHook } from "#testing/render-app.tsx"
import { answer, connectToScript, frames, type Script } from "#testing/scripted-server.ts"
import { stopClock, until } from "#testing/time.ts"
import { rememberFeedbackScore } from "./feedback-score-cache.ts"
import { useLiveCallSuggestionThreadSync } from "./use-live-call-suggestion-thread-sync.ts"
import { useWhisperFeedback } from "./use-whisper-feedback.ts"
import { useWhisperSession } from "./whisper-session.ts"

const botSessionId = "4b7a2c1e-6f0d-4a55-8a2b-0c9f1e2d3a99"

/**
 * The detection gets the same id. Another content under a known id tells a repeated suggestion
 * from the first.
 */
const suggestion = (id: string, content = id) => ({
  type: "suggestion",
  data: {
    id,
    botSessionId,
    detectionId: id,
    type: "talking_point",
    reasoning: "",
    content,
    timestamp: "",
    dismissed: false,
  },
})
const rating = (entityId: string) => ({
  type: "feedback",
  data: {
    id: entityId,
    botSessionId,
    organizationId: "o",
    entityId,
    entityType: "suggestion",
    score: "thumbs_up",
    comment: null,
    userId: "mara",
    createdAt: "",
    langsmithFeedbackId: null,
  },
})
/**
 * The ratings above are mara's. A clearing that names another user must leave them alone, while
 * one without a user applies to them.
 */
const clearing = (entityId: string, userId?: string) => ({
  type: "feedback_cleared",
  data: { entityId, entityType: "suggestion", cleared: true, userId },
})

/**
 * Sends the events and closes the connection, which the client sees as a drop.
 */
const ending =
  (...events: ReadonlyArray<unknown>): Script =>
  ({ response }) =>
    response.end(frames(...events))
/**
 * Sends the events and leaves the connection open, so that only silence follows.
 */
const staying =
  (...events: ReadonlyArray<unknown>): Script =>
  ({ response }) =>
    response.write(frames(...events))

/** Each connection gets the next script. */
const follow = async (isCallLive: boolean, ...scripts: ReadonlyArray<Script>) => {
  // Stopped before anything connects, so that the timers for reconnecting and settling move only
  // with `pass`.
  const pass = stopClock()
  const onSuggestion = vi.fn<() => void>()
  // The current request is already counted, hence the minus one. A connection for which no script
  // was given throws here.
  const { requests } = await connectToScript((request) => scripts[requests.length - 1]!(request))
  const view = await renderPageHook(
    (live: boolean) => {
      useLiveCallSuggestionThreadSync({ botSessionId, isCallLive: live, onSuggestion })
      const { feedbackByEntity } = useWhisperFeedback({ botSessionId, isCallLive: live })
      // Sorted, so that the expectations don't depend on the order in which the scores came.
      return { ...useWhisperSession(botSessionId, live), rated: [...feedbackByEntity.keys()].toSorted() }
    },
    { props: isCallLive },
  )
  /** Until the client has seen the end of the connection, and waits to open the next. */
  const untilDropped = () => until(() => vi.getTimerCount() === 1)
  const contents = () => view.result.current.suggestions.map(({ content }) => content)
  return { ...view, pass, requests, onSuggestion, contents, untilDropped }
}

test("suggestions are kept over a reconnect, and one that is sent again moves to the top without reloading the thread", async () => {
  // The suggestion with empty data is passed over, so the first connection leaves b, a. The second
  // sends a again, which takes the old a out and puts the new one in front.
  const { contents, onSuggestion, pass, untilDropped } = await follow(
    true,
    ending(suggestion("a"), { type: "suggestion", data: {} }, suggestion("b")),
    staying(suggestion("a", "again")),
  )
  await until(() => contents().length === 2)
  await untilDropped()
  expect(onSuggestion).toHaveBeenCalled()
  onSuggestion.mockClear()

  // The first reconnect waits 1000 ms and up to 1000 ms of jitter, so 2000 ms is enough for it.
  await pass(2000)
  await until(() => contents()[0] === "again")
  expect(contents()).toEqual(["again", "b"])
  expect(onSuggestion).not.toHaveBeenCalled()
})

test("a detection of an unknown category reads as a question", async () => {
  const texts = {
    organizationId: "",
    quote: "",
    speaker: "",
    topic: "",
    reasoning: "",
    detectedAt: "",
    participantRole: "",
    langsmithDetectRunId: "",
  }
  const { result } = await follow(
    true,
    staying({ type: "detection", data: { ...texts, id: "d", botSessionId, category: "comment", turn: 1 } }),
  )
  await until(() => result.current.detections.length === 1)
  expect(result.current.detections[0]!.category).toBe("question")
})

test.each([
  ["403", answer(403), "Connection error", 1],
  ["a not_found frame", ending({ type: "error", data: "Gone", code: "not_found" }), "Connection error", 1],
  ["500", answer(500), null, 2],
])("after %s the error is %j", async (_, script, error, connections) => {
  // The first two failures are terminal: they set the error, and the 2000 ms that follow bring no
  // second request. A 500 leaves the error null and is retried within that time.
  const { pass, requests, result } = await follow(true, script, staying())
  await until(() => !result.current.isLoading && result.current.error === error)
  await pass(2000)
  await until(() => requests.length === connections)
  expect(vi.getTimerCount()).toBe(connections - 1) // An open connection has its silence limit.
})

test("a stream that ends while the call isn't live stays closed until it is, and keeps its list", async () => {
  const { contents, pass, requests, rerender, result } = await follow(
    false,
    ending(suggestion("a")),
    staying(suggestion("b")),
  )
  // No feedback was sent, so the scores turn from null to an empty map when the stream has ended.
  await until(() => result.current.scores !== null)
  // Longer than the longest wait between two attempts, so a planned reconnect would have shown up.
  await pass(60_000)
  expect(requests).toHaveLength(1)

  // The hook replaces its view by a live one, and that starts the stopped stream again with the
  // list it had.
  rerender(true)
  await until(() => contents().length === 2)
})

test("feedback stays through a replay, except what that clears, until the connection has been quiet for 2 s", async () => {
  const { pass, result, untilDropped } = await follow(
    true,
    ending(rating("kept"), rating("lost"), rating("cleared"), rating("other")),
    staying(clearing("other", "idris"), clearing("cleared"), rating("kept"), rating("new")),
  )
  await until(() => result.current.rated.length === 4)
  await untilDropped()
  await pass(2000)
  await until(() => result.current.rated.includes("suggestion:new"))
  await pass(1999)
  // The clearing without a user has removed "cleared" at once, and the one from idris has left
  // mara's "other". "lost" wasn't sent again, but it is kept because the replay may still be
  // running.
  expect(result.current.rated).toEqual(["kept", "lost", "new", "other"].map((id) => `suggestion:${id}`))
  // The last millisecond completes the 2 s of quiet. The replay is over, and what it didn't
  // confirm, "lost" and "other", goes.
  await pass(1)
  expect(result.current.rated).toEqual(["suggestion:kept", "suggestion:new"])
})

test("a thumb that was taken back while no view followed the session is gone", async () => {
  const key = "suggestion:a"
  const { pass, registry, result } = await follow(true, staying(suggestion("a")))
  rememberFeedbackScore(registry, key, "thumbs_up")
  // The suggestion has to be there before the replay settles, because settling only clears cached
  // thumbs of entities that the session has received.
  await until(() => result.current.rated.length === 1 && result.current.suggestions.length === 1)
  await pass(2000)
  expect(result.current.rated).toEqual([])
})
