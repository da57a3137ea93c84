// @vitest-environment happy-dom
import { fireEvent, screen } from "@testing-library/react"
import { randomUUID } from "node:crypto"
import { expect, onTestFinished, test, vi } from "vitest"
import { beginCall } from "#local/backend/companion/companion.fixture.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderApp, renderPage } from "#testing/render-app.tsx"
import { connectToScript, frames } from "#testing/scripted-server.ts"
import { stopClock, until } from "#testing/time.ts"
import type { AskContext } from "./ask-context.ts"
import { LiveTranscript } from "./live-transcript.tsx"
import { transcriptAskTarget, transcriptLineKey } from "./transcript-line.ts"

const texts = () => [...document.querySelectorAll("[data-transcript-row] p")].map((line) => line.textContent)

const begin = async () => {
  const backend = await connectToLocalBackend()
  return { backend, ...beginCall(backend.world) }
}

const NOTHING_ASKED: AskContext = {
  flags: new Map(),
  messagedLineKeys: new Set(),
  isAsking: false,
  askingLineKey: null,
  onMessageOrvo: () => {},
  onScrollToMessaged: () => {},
}

const line = (id: number, text: string, type = "complete") => ({
  type: "transcript",
  data: {
    organizationId: "o",
    botSessionId: "s",
    participantId: "Ada",
    participantName: "Ada",
    timestamp: `${id}`,
    utteranceId: `u${id}`,
    text,
    type,
  },
})

test("partials grow in one row, the host has the user's name, and only finished lines are reported", async () => {
  const { backend, call, say } = await begin()
  const onEntriesChange = vi.fn<(entries: unknown) => void>()
  await renderApp(<LiveTranscript sessionId={call.id} selfSpeakerName="Mara" onEntriesChange={onEntriesChange} />, {
    backend,
  })
  screen.getByRole("status", { name: "Waiting for transcript" })
  say("host", "Hello.")
  await screen.findByText("Mara")

  say("Ada", "Good", { isFinal: false, utteranceId: "u" })
  const row = await screen.findByText("Good…")
  say("Ada", "Good morning.", { utteranceId: "u" })
  expect(await screen.findByText("Good morning.")).toBe(row)
  await until(() => onEntriesChange.mock.calls.length === 3)
  expect(onEntriesChange.mock.calls.flat()).toMatchObject([
    [],
    [{ participantName: "Mara" }],
    [{}, { type: "complete" }],
  ])
})

test("a dropped stream keeps its rows under a banner, and comes back without a doubled or missing one", async () => {
  const pass = stopClock()
  const { requests } = await connectToScript(({ response }) => {
    if (requests.length === 1) response.end(frames(line(1, "One."), line(2, "Tw", "partial")))
    else response.write(frames(line(1, "One."), line(2, "Two."), line(3, "Three.")))
  })
  await renderPage(<LiveTranscript sessionId="s" />)
  await until(() => screen.queryByRole("status", { name: "Reconnecting to transcript stream" }))
  expect(texts()).toEqual(["One.", "Tw…"])

  await pass(1000)
  await until(() => texts().length === 3)
  expect(texts()).toEqual(["One.", "Two.", "Three."])
  expect(screen.queryByRole("status")).toBeNull()
})

test("a window that gets no frames still applies a long queue", async () => {
  vi.stubGlobal("requestAnimationFrame", () => 0)
  onTestFinished(() => void vi.unstubAllGlobals())
  await connectToScript(({ response }) =>
    response.write(frames(...Array.from({ length: 502 }, (_, count) => line(1, `${count}`)))),
  )
  await renderPage(<LiveTranscript sessionId="s" />)
  expect(await screen.findByText("500")).toBeDefined()
})

test("a call that the backend doesn't know has no transcript", async () => {
  await renderApp(<LiveTranscript sessionId={randomUUID()} />)
  expect(await screen.findByText("No transcript is available for this call.")).toBeDefined()
})

test("a line can be asked about once, and then leads to its answer", async () => {
  const { backend, call, say } = await begin()
  say("Ada Vessim", "It is too expensive.")
  const target = transcriptAskTarget(call.transcript[0]!)
  const key = transcriptLineKey(target)
  const [onMessageOrvo, onScrollToMessaged] = [vi.fn<() => void>(), vi.fn<() => void>()]
  const view = (ask: Partial<AskContext>) => (
    <LiveTranscript
      sessionId={call.id}
      messageOrvo={{
        ...NOTHING_ASKED,
        onMessageOrvo,
        onScrollToMessaged,
        ...ask,
      }}
    />
  )
  const { rerender } = await renderApp(view({}), { backend })
  fireEvent.click(await screen.findByRole("button", { name: "Message Orvo about this line from Ada Vessim" }))

  rerender(view({ isAsking: true, flags: new Map([[key, { category: "objection" }]]) }))
  screen.getByText("Ada has an objection")
  fireEvent.click(screen.getByRole("button"))
  expect(onMessageOrvo.mock.calls).toEqual([[target]])

  rerender(view({ messagedLineKeys: new Set([key]) }))
  fireEvent.click(screen.getByRole("button", { name: "Scroll to the messaged Orvo exchange from Ada Vessim" }))
  expect(onScrollToMessaged.mock.calls).toEqual([[target]])

  rerender(view({ messagedLineKeys: new Set([key]), presentation: { askLabel: "Ask", askedLabel: "Asked" } }))
  screen.getByRole("button", { name: /^Asked: / })
})

test("a new mark doesn't make later updates look at the marks of earlier rows", async () => {
  const { backend, call, say } = await begin()
  for (let count = 0; count < 60; count++) say("Ada", `Line ${count}.`)
  const view = (messagedLineKeys: ReadonlySet<string>) => (
    <LiveTranscript sessionId={call.id} messageOrvo={{ ...NOTHING_ASKED, messagedLineKeys }} />
  )
  const { rerender } = await renderApp(view(new Set()), { backend })
  await until(() => texts().length === 60)
  const asked = new Set([transcriptLineKey(transcriptAskTarget(call.transcript[59]!))])
  rerender(view(asked))

  const lookUps = vi.spyOn(asked, "has")
  say("Ada", "One more.")
  await until(() => texts().length === 61)
  expect(lookUps.mock.calls.filter(([key]) => key.endsWith("Line 0."))).toEqual([])
})

test("the view lets go of the end only when the user scrolls up, and takes hold again when its tab comes back", async () => {
  const { backend, call, say } = await begin()
  say("Ada", "Hello.")
  const scroller = Object.defineProperty(document.createElement("div"), "scrollHeight", { value: 1000 })
  const scrollerRef = { current: scroller }
  const view = (isActive: boolean) => (
    <LiveTranscript sessionId={call.id} scrollContainerRef={scrollerRef} isActive={isActive} />
  )
  const { rerender } = await renderApp(view(true), { backend })
  await screen.findByText("Hello.")
  const offersJumpAt = (scrollTop: number) => {
    fireEvent.scroll(scroller, { target: { scrollTop } })
    return screen.queryByRole("button", { name: "Jump to latest" }) !== null
  }
  expect([950, 900].map(offersJumpAt)).toEqual([false, true])

  fireEvent.click(screen.getByRole("button", { name: "Jump to latest" }))
  expect([920, 400].map(offersJumpAt)).toEqual([false, true])
  rerender(view(false))
  rerender(view(true))
  expect([scroller.scrollTop, screen.queryByRole("button")]).toEqual([1000, null])
})
