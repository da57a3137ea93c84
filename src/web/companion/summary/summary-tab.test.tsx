// @vitest-environment happy-dom
import { fireEvent, screen } from "@testing-library/react"
import { expect, onTestFinished, test, vi } from "vitest"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { beginCall } from "#local/backend/companion/companion.fixture.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { installMainProcess } from "#testing/main-process.ts"
import { renderApp, renderPage } from "#testing/render-app.tsx"
import { answer, connectToScript, frames } from "#testing/scripted-server.ts"
import { stopClock, until } from "#testing/time.ts"
import { toastText } from "#testing/toasts.ts"
import { NO_SUMMARY_TEXT, SummaryTab, type SummaryTabProps } from "./summary-tab.tsx"
import { SUMMARY_POLL_MS } from "./use-summary-state.ts"

/**
 * What the server says, in a read or in a stream frame, while the summary is still being made.
 */
const PENDING = { sessionId: "4b7a2c1e-6f0d-4a55-8a2b-0c9f1e2d3a99", status: "pending" }

/**
 * Pass an empty string for a call in which nothing was said.
 */
const onCall = async (words = "We run fourteen depots.") => {
  const backend = await connectToLocalBackend()
  const { call, say } = beginCall(backend.world)
  say("Ada", words)
  // The call has ended unless a test overrides it.
  const tab = (props: Partial<SummaryTabProps> = {}) => (
    <SummaryTab sessionId={call.id} callState="ended" meetingTitle="Pilot" {...props} />
  )
  return { backend, call, tab, world: backend.world }
}

/**
 * Waits for the button, so it can be called while the page is still finding out that something
 * failed.
 */
const retry = async () => fireEvent.click(await screen.findByRole("button", { name: "Retry" }))

test("nothing is read during the call; after it the summary is generated, shown, copied and downloaded", async () => {
  const [events, main] = [recordAnalytics(), installMainProcess()]
  const { backend, call, tab, world } = await onCall()
  const { controls, rerender } = await renderApp(tab({ callState: "live" }), { backend })
  screen.getByText("The summary becomes available after the call.")
  expect(controls.requestsTo(/summary/)).toEqual([])

  // Set before the call ends, so that the summary is still being made when the test looks for the
  // text that stands in for it.
  world.companion.switches.summaryMs = 100
  world.calls.end(call)
  rerender(tab({ callState: "removed" }))
  // This query doesn't wait: the text has to be there right after the rerender.
  screen.getByText("Generating summary…")
  await screen.findByRole("heading", { name: "Key points" })

  fireEvent.click(screen.getByRole("button", { name: "Copy" }))
  await until(() => toastText()?.includes("Summary copied"))
  // Compared with the stored text, because the source is what gets copied, not the rendered
  // heading.
  expect(main.sentOn(IpcChannel.ClipboardWrite)).toEqual([{ text: world.library.ofCall(call.id, "summary")!.text }])

  // The download is a click on an anchor. The stub keeps the DOM from following it, and its
  // contexts hold that anchor, whose download attribute is the file name: "Pilot" gives
  // "Pilot.md".
  const click = vi.spyOn(HTMLAnchorElement.prototype, "click").mockReturnValue()
  onTestFinished(() => click.mockRestore())
  fireEvent.click(screen.getByRole("button", { name: "Download" }))
  expect(click.mock.contexts).toMatchObject([{ download: "Pilot.md" }])
  // The whole list is compared, so this also shows that the view was reported once in spite of the
  // rerender.
  expect(events).toEqual([
    ["post_call.summary.viewed", { sessionId: call.id, summaryContentId: null }],
    ["meeting_companion.summary_copied", { sessionId: call.id }],
    ["meeting_companion.summary_downloaded", { sessionId: call.id }],
  ])
})

test("a call without words has no summary", async () => {
  const { backend, call, tab, world } = await onCall("")
  world.calls.end(call)
  await renderApp(tab(), { backend })
  expect(await screen.findByText(NO_SUMMARY_TEXT)).toBeDefined()
})

test("a failed summary stays failed when its retry is refused, and is generated when the retry is accepted", async () => {
  const { backend, call, tab, world } = await onCall()
  world.companion.switches.failsSummaries = true
  world.calls.end(call)
  await renderApp(tab(), { backend })

  // Only paths that end in "retry" are refused, so the reads and the stream go on working. The
  // fault is used up by one request, which is why the second retry gets through.
  backend.controls.addFault({ path: /retry$/, refuse: { status: 503 } })
  await retry()
  // Shown on the click itself, before the refusal has arrived; then the failed state comes back.
  screen.getByText("Generating summary…")
  await screen.findByText("Summary generation failed.")

  world.companion.switches.failsSummaries = false
  await retry()
  expect(await screen.findByRole("heading", { name: "Key points" })).toBeDefined()
})

test("a successful retry counts for more than the last status of a stream that has ended", async () => {
  const { sessionId } = PENDING
  let summary: object = { status: "failed", errorReason: null }
  let streamed = frames({ type: "summary_status", data: JSON.stringify({ sessionId, status: "failed" }) })
  await connectToScript((request) => {
    // Checked before the method, so that a GET for the stream isn't answered with the summary.
    if (request.url.endsWith("/stream")) return request.response.end(streamed)
    if (request.method === "GET") return answer(200, summary)(request)
    // Reached by the retry alone. From here on the read says ready and the stream ends without a
    // frame, so "failed" stays the last status that was streamed and must not win.
    summary = { status: "ready", content: "All went well." }
    streamed = ""
    return answer(200, { ok: true })(request)
  })
  await renderPage(<SummaryTab sessionId={sessionId} callState="ended" meetingTitle="" />)
  await retry()
  expect(await screen.findByText("All went well.")).toBeDefined()
})

test.each([
  ["fails", answer(503)],
  ["ends early", answer(200, frames({ type: "summary_status", data: JSON.stringify(PENDING) }))],
])("a pending summary still appears when its stream %s", async (_, stream) => {
  let summary: object = PENDING
  const { requests } = await connectToScript((request) =>
    (request.url.endsWith("/stream") ? stream : answer(200, summary))(request),
  )
  const advance = stopClock()
  await renderPage(<SummaryTab sessionId={PENDING.sessionId} callState="ended" meetingTitle="" />)
  // The read and the stream have both been asked by now, and neither had the text. The summary
  // becomes ready only after that, so it can come from a later poll alone.
  await until(() => requests.length === 2)
  summary = { status: "ready", content: "All went well." }
  // One poll interval a turn, until the text is there, so the test doesn't depend on how many
  // polls it takes.
  while (!screen.queryByText("All went well.")) await advance(SUMMARY_POLL_MS)
  expect(screen.queryByText("Generating summary…")).toBeNull()
})

test("a summary that was begun after the page had found none appears when the stream breaks off", async () => {
  const { sessionId } = PENDING
  let summary = answer(404, { _tag: "SummaryNotFound", sessionId, message: "" })
  // Writing no frames without ending the response keeps the stream open and silent.
  const { requests } = await connectToScript((request) =>
    request.url.endsWith("/stream") ? request.response.write(frames()) : summary(request),
  )
  await renderPage(<SummaryTab sessionId={sessionId} callState="ended" meetingTitle="" />)
  await screen.findByText(NO_SUMMARY_TEXT)

  // The page isn't told of this change. It has to read again because the stream breaks off, which
  // the next line brings about.
  summary = answer(200, { status: "ready", content: "All went well." })
  requests.find(({ url }) => url.endsWith("/stream"))!.response.end(frames({ type: "error", data: "broken" }))
  expect(await screen.findByText("All went well.")).toBeDefined()
})

test("a retry also helps when only the read had failed", async () => {
  const { backend, call, tab, world } = await onCall()
  world.calls.end(call)
  // The summary has to exist first, so that reading it is all that can fail.
  await until(() => world.library.ofCall(call.id, "summary"))
  // Matches the read and its stream but not a path that ends in "retry". After three refusals the
  // reads succeed again.
  backend.controls.addFault({ path: /summary(\/stream)?$/, times: 3, refuse: { status: 500 } })
  await renderApp(tab(), { backend })
  await retry()
  expect(await screen.findByRole("heading", { name: "Key points" })).toBeDefined()
})
