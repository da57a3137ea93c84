// @vitest-environment happy-dom
import { act, fireEvent, screen } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { beginCall } from "#local/backend/companion/companion.fixture.ts"
import { MARA } from "#local/backend/world.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { installMainProcess } from "#testing/main-process.ts"
import { renderApp } from "#testing/render-app.tsx"
import { until } from "#testing/time.ts"
import { callPanelAtom, callPanelInitialTabAtom, callPanelVisibleAtom } from "#web/meetings/bots/call-panel-state.ts"
import { useCallBotActions } from "#web/meetings/bots/use-call-bot-actions.ts"
import { activeMeetingQuery } from "#web/meetings/live/use-active-meeting.ts"
import { ZOOM } from "#web/meetings/meetings.fixture.ts"
import { captureState } from "../../indicator/capture-state.fixture.ts"
import { fetchSessionAtom } from "../../session/use-call-session.ts"
import type { PanelOnCallActions } from "../panel-transcript.tsx"
import { CallBotSidePanel } from "./call-bot-side-panel.tsx"
// Loaded ahead, so that no test waits for it.
import "./session-side-panel.tsx"

const button = (name: string) => screen.queryByRole("button", { name })
const click = (role: string, name: string) => fireEvent.click(screen.getByRole(role, { name }))
const tabs = () =>
  screen.getAllByRole("tab").map((tab) => (tab.getAttribute("aria-selected") === "true" ? "*" : "") + tab.textContent)

const onRecordedCall = async () => {
  const backend = await connectToLocalBackend()
  const begun = beginCall(backend.world)
  const main = installMainProcess({ [IpcChannel.CaptureStateGet]: captureState("capturing", begun.call.id) })
  const app = await renderApp(<CallBotSidePanel threadId={begun.thread.id} />, { backend })
  await screen.findByRole("heading", { name: "Pilot review" })
  return { ...begun, ...app, main }
}

test("a recording opens its panel, whose hidden tabs keep up; after the call the stored transcript is copied", async () => {
  const events = recordAnalytics()
  const { call, main, registry, say, world } = await onRecordedCall()
  expect([tabs(), button("Copy transcript")]).toEqual([
    ["Meeting details", "Live call suggestions", "*Transcription"],
    null,
  ])
  click("button", "Dismiss consent reminder")
  expect(document.activeElement?.textContent).toBe("Transcription")

  click("tab", "Meeting details")
  say("Ada", "Where is the data kept?")
  await screen.findByText("Suggested follow up")
  click("tab", "Live call suggestions")
  expect([screen.queryByRole("note"), button("Copy transcript")]).toEqual([null, null])
  click("tab", "Transcription")
  fireEvent.click(await screen.findByRole("button", { name: "Copy transcript" }))
  await screen.findByRole("button", { name: "Copied" })

  click("button", "Stop transcribing")
  await until(() => main.sentOn(IpcChannel.RecordingStop).length === 1)
  world.calls.end(call)
  act(() => registry.refresh(fetchSessionAtom(call.id)))
  await screen.findByRole("button", { name: "Ended" })
  fireEvent.click(await screen.findByRole("button", { name: /^Cop/ }))
  await until(() => events.filter(([name]) => name === "callbot.transcript.copied").length === 2)
  expect(main.sentOn(IpcChannel.ClipboardWrite)).toEqual([
    { text: expect.stringMatching(/^\[.+] Ada: Where is the data kept\?$/) },
    { text: world.library.ofCall(call.id, "transcript")!.text },
  ])
  expect(events).toContainEqual(["whisper.tab.clicked", { botSessionId: call.id }])
  expect(events).toContainEqual(["callbot.transcript.copied", { sessionId: call.id, isPastMeeting: true }])
})

test("refused suggestions don't claim to be listening, and can be asked for again", async () => {
  const backend = await connectToLocalBackend()
  const { say, thread } = beginCall(backend.world)
  backend.controls.addFault({ path: /whisper\/sessions\/.*\/events$/, refuse: { status: 403 } })
  await renderApp(<CallBotSidePanel threadId={thread.id} />, { backend })
  await screen.findByText("Connection error")
  expect(screen.queryByText(/^Listening for/)).toBeNull()

  say("Ada", "Where is the data kept?")
  fireEvent.click(screen.getByText("Try again"))
  await screen.findByText("Suggested follow up")
  expect(screen.queryByText("Connection error")).toBeNull()
})

test("a recording that this computer isn't making can't be stopped", async () => {
  const { main } = await onRecordedCall()
  await main.push(IpcChannel.CaptureStateChanged, captureState("capturing", crypto.randomUUID()))
  click("button", "Stop transcribing")
  await act(async () => {})
  expect([button("Stop transcribing")?.getAttribute("aria-disabled"), main.sentOn(IpcChannel.RecordingStop)]).toEqual([
    "true",
    [],
  ])
})

test("a closed panel stays closed for its call, opens for the next, and doesn't follow into another thread", async () => {
  const { call, registry, rerender, thread, world } = await onRecordedCall()
  click("button", "Close meeting details")
  expect([registry.get(callPanelAtom), registry.get(callPanelVisibleAtom)]).toEqual([null, false])

  world.calls.end(call)
  const next = world.calls.addRecording(MARA.id, { threadId: thread.id })
  act(() => registry.refresh(activeMeetingQuery))
  await until(() => registry.get(callPanelVisibleAtom))
  expect(registry.get(callPanelAtom)?.sessionId).toBe(next.id)

  rerender(<CallBotSidePanel threadId="another" />)
  expect([registry.get(callPanelAtom), registry.get(callPanelVisibleAtom)]).toEqual([null, false])
})

test("with on-call actions the suggestions' tab gives way to flags on the transcript", async () => {
  const backend = await connectToLocalBackend()
  const { say, thread } = beginCall(backend.world)
  const [onMessageOrvo, onTranscriptPresenceChange] = [vi.fn<() => void>(), vi.fn<() => void>()]
  const actions: PanelOnCallActions = {
    onMessageOrvo,
    onTranscriptPresenceChange,
    onScrollToMessaged: () => {},
    messagedLineKeys: new Set(),
    isAsking: false,
    askingLineKey: null,
  }
  const { registry } = await renderApp(<CallBotSidePanel threadId={thread.id} onCallActions={actions} />, { backend })
  act(() => registry.set(callPanelInitialTabAtom, "whisper"))
  await screen.findByRole("tablist")
  await until(() => registry.get(callPanelInitialTabAtom) === null)
  expect(tabs()).toEqual(["Meeting details", "*Transcription"])

  say("Ada", "Where is the data kept?")
  await screen.findByText("Ada has a question")
  fireEvent.click(screen.getByRole("button", { name: /^Message Orvo/ }))
  expect([onMessageOrvo.mock.calls, onTranscriptPresenceChange.mock.calls]).toMatchObject([
    [[{ text: "Where is the data kept?" }]],
    [[true]],
  ])
})

const AddBot = ({ threadId }: { readonly threadId: string }) => {
  const { joinCall } = useCallBotActions()
  return <button onClick={() => void joinCall({ meetingLink: ZOOM, threadId })}>Add</button>
}

test("an added bot is put into the thread's URL once, not at each return, and can be told to leave", async () => {
  const backend = await connectToLocalBackend()
  const { id: threadId } = backend.world.threads.add({ ownerId: MARA.id, title: "Renewal" })
  const at = `/threads/${threadId}`
  const visit = (key: number) => [
    <AddBot key="add" threadId={threadId} />,
    <CallBotSidePanel key={key} threadId={threadId} />,
  ]
  const { address, goTo, history, registry, rerender } = await renderApp(visit(1), { backend, at })
  click("button", "Add")
  await until(() => address() !== at)
  const bot = backend.world.calls.botSessions.at(-1)!
  expect([address(), history.length]).toEqual([`${at}?sessionId=${bot.id}`, 1])

  await goTo(`${at}?artifactId=a`)
  rerender(visit(2))
  act(() => registry.set(callPanelAtom, { sessionId: bot.id, threadId }))
  await screen.findByRole("link", { name: ZOOM })
  expect(screen.queryByRole("note")).toBeNull()
  click("button", "Leave")
  await until(() => bot.endedAt !== null)
  expect(address()).toBe(`${at}?artifactId=a`)
})
