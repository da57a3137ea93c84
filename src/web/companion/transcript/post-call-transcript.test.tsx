// @vitest-environment happy-dom
import { screen } from "@testing-library/react"
import { randomUUID } from "node:crypto"
import { expect, test, vi } from "vitest"
import { beginCall } from "#local/backend/companion/companion.fixture.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderApp, renderPage } from "#testing/render-app.tsx"
import { answer, connectToScript } from "#testing/scripted-server.ts"
import { stopClock, until } from "#testing/time.ts"
import { READ_RETRY } from "#web/api/hooks/use-query.ts"
import { ArtifactTranscriptView, PROCESSING_POLL_MS, SessionTranscriptView } from "./post-call-transcript.tsx"

const sessionId = randomUUID()
const stored = (segments: ReadonlyArray<object>) => ({ sessionId, segments, participants: [], duration: 1, gaps: [] })
const HELLO = { speaker: "Ada", speakerRole: "buyer", text: "Hello.", startTime: 0, endTime: 1, isFinal: true }

test.each([
  ["Hello.", 200, stored([HELLO])],
  ["No transcript available for this call.", 200, stored([])],
  ["Transcript is still processing. Check back shortly.", 425, { _tag: "TranscriptNotReady", sessionId, message: "" }],
  ["Session not found.", 404, { _tag: "SessionNotFound", sessionId, message: "" }],
  ["Failed to load transcript.", 500, {}],
])("a bot's transcript shows %j for status %d", async (text, status, body) => {
  const onSegmentsLoaded = vi.fn<() => void>()
  await connectToScript(answer(status, body))
  await renderPage(<SessionTranscriptView sessionId={sessionId} onSegmentsLoaded={onSegmentsLoaded} />)
  await until(() => screen.queryByText(text))
  expect(onSegmentsLoaded).toHaveBeenCalledTimes(status === 200 ? 1 : 0)
})

test("a transcript that is still processing appears when it is ready, without a spinner between", async () => {
  const notReady = answer(425, { _tag: "TranscriptNotReady", sessionId, message: "" })
  const { requests } = await connectToScript((request) => requests.length === 1 && notReady(request))
  const advance = stopClock()
  await renderPage(<SessionTranscriptView sessionId={sessionId} />)
  await until(() => screen.queryByText(/still processing/))
  await advance(PROCESSING_POLL_MS)
  await until(() => requests.length === 2)
  expect(screen.queryByText(/still processing/)).not.toBeNull()
  answer(200, stored([HELLO]))(requests[1]!)
  await until(() => screen.queryByText("Hello."))
})

test("a recording's transcript appears when it is stored, and not that of another call in the thread", async () => {
  const backend = await connectToLocalBackend()
  const { call, say, thread } = beginCall(backend.world)
  backend.world.library.addCallArtifact({ ...call, id: sessionId }, "transcript", "[Ben] [00:00:01]: Earlier.")
  const onTextLoaded = vi.fn<(text: string) => void>()
  await renderApp(<ArtifactTranscriptView threadId={thread.id} sessionId={call.id} onTextLoaded={onTextLoaded} />, {
    backend,
  })
  await screen.findByText("No transcript available for this call.")

  say("host", "Hello.")
  backend.world.calls.end(call)
  await until(() => screen.queryByText("Hello."))
  expect(onTextLoaded.mock.calls).toEqual([[expect.stringMatching(/^\[Mara Whitlock\] \[00:00:\d\d\]: Hello\.$/)]])
})

test("a bot's transcript that couldn't be read is read again", async () => {
  const { requests } = await connectToScript((request) =>
    (requests.length === 1 ? answer(500) : answer(200, stored([HELLO])))(request),
  )
  const advance = stopClock()
  await renderPage(<SessionTranscriptView sessionId={sessionId} />)
  await until(() => screen.queryByText("Failed to load transcript."))
  await advance(READ_RETRY.firstMs)
  await until(() => screen.queryByText("Hello."))
  expect(screen.queryByText("Failed to load transcript.")).toBeNull()
})

test("a recording's transcript that can't be read isn't called missing, and is read again", async () => {
  const backend = await connectToLocalBackend()
  const { call, say, thread } = beginCall(backend.world)
  say("Ada", "Hello.")
  backend.world.calls.end(call)
  backend.controls.addFault({ path: /artifacts$/, refuse: { status: 500 } })
  const advance = stopClock()
  await renderApp(<ArtifactTranscriptView threadId={thread.id} sessionId={call.id} />, { backend })
  await until(() => screen.queryByText("Failed to load transcript."))
  await advance(READ_RETRY.firstMs)
  await until(() => screen.queryByText("Hello."))
  expect(screen.queryByText("Failed to load transcript.")).toBeNull()
})
