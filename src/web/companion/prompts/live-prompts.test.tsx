// @vitest-environment happy-dom
import { act, fireEvent, screen } from "@testing-library/react"
import { useLayoutEffect } from "react"
import { expect, test, vi } from "vitest"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { MARA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { installMainProcess } from "#testing/main-process.ts"
import { renderPage } from "#testing/render-app.tsx"
import { until } from "#testing/time.ts"
import { calendarThreadKey } from "#web/api/threads/thread-key.ts"
import type { DisplayMessage } from "#web/threads/messages/display-message.ts"
import type { NoticeHandler } from "../actions/use-on-call-actions.ts"
import type { CaptureIndicatorModel } from "../indicator/use-capture-indicator.ts"
import { gapPromptMessage, RECORDING_ANOTHER_CALL_TEXT } from "./gap-rules.ts"
import type { ThinContext } from "./route-live-prompt.ts"
import { type LivePromptOutcome, type LivePromptsOptions, useLivePrompts } from "./use-live-prompts.ts"

type Capture = Partial<CaptureIndicatorModel>
type Scene = Partial<LivePromptsOptions & ThinContext> & { readonly capture?: Capture; readonly ids?: Array<string> }
type Prompts = ReturnType<typeof useLivePrompts>

const [THREAD, OTHER_THREAD] = [crypto.randomUUID(), crypto.randomUUID()]
const PAUSED: Capture = { mode: "notetaker", state: "paused" }
const STOPPING: Capture = { mode: "notetaker", state: "transcribing", captureStopping: true }
const NOT_STARTED: Capture = { mode: "notetaker", state: "neverStarted", notetakerNeverCaptured: true }
const WAITING: Capture = { state: "waitingRoom", waitingRoomRemovable: true }

interface ThreadProps {
  readonly options: LivePromptsOptions
  readonly messages: ReadonlyArray<DisplayMessage>
  readonly report: (prompts: Prompts, visibleMessages: ReadonlyArray<DisplayMessage>) => void
}

const Thread = ({ messages, options, report }: ThreadProps) => {
  const prompts = useLivePrompts(options)
  const visibleMessages = prompts.toVisibleMessages(messages)
  useLayoutEffect(() => report(prompts, visibleMessages))
  return visibleMessages.map(({ id }) => <div key={id}>{prompts.repairMessageNodes.get(id)}</div>)
}

const show = async (first: Scene) => {
  const calls: Array<string> = []
  const noticeHandlers: Array<NoticeHandler> = []
  let prompts: Prompts
  let visible: ReadonlyArray<DisplayMessage>
  const view = ({ capture, ids = [], presence = null, ...scene }: Scene) => {
    const messages = ids.map((id) => ({ id, role: "user", content: id }) as const)
    const options: LivePromptsOptions = {
      threadId: THREAD,
      onCallActionsEnabled: true,
      stage: "live",
      stageSettled: true,
      persistedMessages: messages,
      messagesLoading: false,
      onAdd: () => calls.push("add"),
      beginNotice: () => (text) => calls.push(text),
      thinContext: {
        presence,
        topics: null,
        callStartedAt: null,
        runQuickAction: scene.runQuickAction ?? ((_, onNotice) => noticeHandlers.push(onNotice!) > 0),
      },
      captureIndicator: {
        mode: "participant",
        state: "onCall",
        levelSource: { kind: "none" },
        onStop: () => calls.push("stop"),
        onResume: () => calls.push("resume"),
        rejoinMeetingLink: null,
        settled: true,
        serverUnreachable: false,
        waitingRoomRemovable: false,
        notetakerNeverCaptured: false,
        bridgeCapturePaused: false,
        captureStarting: false,
        captureStopping: false,
        ...capture,
      },
      ...scene,
    }
    return <Thread options={options} messages={messages} report={(...latest) => void ([prompts, visible] = latest)} />
  }
  const { rerender } = await renderPage(view(first))
  return {
    calls,
    noticeHandlers,
    change: (scene: Scene) => rerender(view(scene)),
    contents: () => visible.map(({ content }) => content),
    press: (key = "catch-up") => {
      const onOutcome = vi.fn<(outcome?: LivePromptOutcome) => void>()
      act(() => void prompts.runLivePrompt({ key }, () => calls.push("fallback") > 0, onOutcome))
      return onOutcome.mock.calls.flat()
    },
  }
}

const buttons = () =>
  screen
    .queryAllByRole<HTMLButtonElement>("button")
    .map(({ disabled, textContent }) => (disabled ? `(${textContent})` : textContent))

test.each<[Scene, Parameters<typeof gapPromptMessage>[0], string]>([
  [{ capture: PAUSED }, "paused", "resume"],
  [{ capture: PAUSED, onCallActionsEnabled: false, stage: null }, "paused", "resume"],
  [{ capture: { ...NOT_STARTED, bridgeCapturePaused: true } }, "paused", "resume"],
  [{ capture: { state: "notOnCall" } }, "removed", "add"],
  [{ capture: { state: "neverAdded" } }, "neverAdded", "add"],
  [{ capture: { state: "waitingRoom" } }, "joinFailed", "add"],
  [{ capture: WAITING }, "waitingRoom", "stop"],
])("%j blocks a prompt with the %s gap, whose button does %s", async (scene, variant, repair) => {
  const { calls, contents, press } = await show(scene)
  expect([press(), contents()]).toEqual([[undefined], [gapPromptMessage(variant)]])
  fireEvent.click(screen.getAllByRole("button")[0]!)
  expect(calls).toEqual([repair])
})

test.each<Scene>([
  { capture: { state: "notOnCall" }, stageSettled: false },
  { capture: { state: "notOnCall" }, stage: "upcoming" },
  { capture: { state: "neverAdded", settled: false } },
  { capture: { state: "onCallNotRecording" } },
  { capture: { ...NOT_STARTED, notetakerNeverCaptured: false } },
])("%j is no gap", async (scene) => {
  const { calls, press } = await show(scene)
  expect([press(), calls]).toEqual([["card"], ["fallback"]])
})

test("gap prompts stay active while the bot joins, and are done once it has; a declined one stays declined", async () => {
  const { change, press } = await show({ capture: { state: "notOnCall" } })
  press()
  fireEvent.click(screen.getByRole("button", { name: "Not now" }))
  expect(document.activeElement, "the disabled button would lose it").toBe(screen.getByRole("status"))
  press()
  change({ capture: { state: "joining" } })
  expect(buttons()).toEqual(["(Add Orvo to call)", "(Not now)", "(Adding…)", "Not now"])
  change({ capture: { state: "joinFailed" } })
  expect(buttons().slice(2)).toEqual(["Add Orvo to call", "Not now"])
  change({})
  expect(buttons()).toEqual(["(Add Orvo to call)", "(Not now)", "(Done)"])
})

test.each<[Capture, Scene, Array<string>]>([
  [WAITING, { capture: { state: "notOnCall" } }, ["(Done)"]],
  [WAITING, { capture: { state: "onCall" } }, ["(Remove Orvo from call)", "(Not now)"]],
  [WAITING, { capture: WAITING, stage: "ended" }, []],
  [PAUSED, { capture: { ...PAUSED, state: "transcribing" } }, ["(Done)"]],
  [PAUSED, { capture: STOPPING }, ["(Resume transcription)", "(Not now)"]],
  [PAUSED, { capture: { ...PAUSED, state: "neverStarted" }, stage: "ended" }, ["(Resume transcription)", "(Not now)"]],
  [PAUSED, { capture: PAUSED, threadId: OTHER_THREAD }, []],
])("a prompt for %j, followed by %j, leaves %j", async (capture, next, expected) => {
  const { change, press } = await show({ capture })
  press()
  change(next)
  expect(buttons()).toEqual(expected)
})

test("a paused prompt outside a live meeting stays active while the call loads, and is done on resume", async () => {
  const { change, press } = await show({ capture: { ...PAUSED, settled: false }, stage: null })
  press()
  change({ capture: PAUSED, stage: null })
  expect(buttons()).toEqual(["Resume transcription", "Not now"])
  change({ capture: { ...PAUSED, state: "transcribing" }, stage: null })
  expect(buttons()).toEqual(["(Done)"])
})

test("before the user joins, the prompt doesn't say that the notetaker won't start automatically", async () => {
  const { contents, press } = await show({ capture: NOT_STARTED })
  press()
  expect(contents()).toEqual(["I'm not transcribing this call. Want me to start?"])
})

test("a start while another call is recorded says so in the thread, and leaves the prompt active", async () => {
  const refusal = { outcome: "blocked", reason: "already_recording", permission: null }
  const main = installMainProcess({ [IpcChannel.CaptureStart]: refusal })
  const { world } = await connectToLocalBackend()
  const externalKey = calendarThreadKey("event-a")
  const { id: threadId } = world.threads.add({ ownerId: MARA.id, title: "Call", externalKey })
  const { calls, press } = await show({ capture: NOT_STARTED, threadId })
  press()
  await until(() => {
    fireEvent.click(screen.getByRole("button", { name: "Start transcribing" }))
    return buttons().includes("(Starting…)")
  })
  await until(() => buttons().includes("Start transcribing"))
  expect(calls).toEqual([RECORDING_ANOTHER_CALL_TEXT])
  expect(main.sentOn(IpcChannel.CaptureStart)).toMatchObject([
    { startContext: { threadId, calendarEventId: "event-a" } },
  ])
})

test.each<[string, Scene, LivePromptOutcome | undefined, Array<string>]>([
  ["tell-me-what-to-say", { presence: "empty" }, "thin", []],
  ["tell-me-what-to-say", { presence: "unknown" }, "card", ["fallback"]],
  ["catch-up", { presence: "hasTranscript" }, "card", ["fallback"]],
  ["catch-up", { presence: "unknown" }, "card", []],
  ["what-next", { runQuickAction: () => false }, undefined, []],
])("%s with %j has the outcome %s", async (key, scene, outcome, expectedCalls) => {
  const { calls, press } = await show(scene)
  expect([press(key), calls]).toEqual([[outcome], expectedCalls])
})

test("answers appear in the order in which their prompts were pressed", async () => {
  const { change, contents, noticeHandlers, press } = await show({ presence: "empty", messagesLoading: true })
  press("tell-me-what-to-say")
  change({ presence: "empty", ids: ["a", "b"] })
  press("what-next")
  press("catch-up")
  change({ presence: "empty", ids: ["a", "b", "c"] })
  const [whatNext, catchUp] = noticeHandlers
  expect(catchUp!("Nothing new.", undefined)).toBe(false)
  act(() => void [catchUp!("", "no_transcript"), whatNext!("Say hello.", undefined)])
  screen.getByText("Say hello.")

  const headings = () => contents().map((content) => content.split("\n")[0])
  const answers = ["Nothing to say yet", "Help me respond", "Catch me up"]
  expect(headings()).toEqual(["a", "b", ...answers, "c"])
  change({ ids: ["c"] })
  expect(headings()).toEqual([...answers, "c"])
})

test("an answer that arrives after the user has left the thread is dropped, also when they are back", async () => {
  const { change, contents, noticeHandlers, press } = await show({})
  press("what-next")
  change({ threadId: OTHER_THREAD })
  change({})
  act(() => void noticeHandlers[0]!("Late.", undefined))
  expect(contents()).toEqual([])
})
