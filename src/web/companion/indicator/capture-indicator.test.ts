// @vitest-environment happy-dom
import { act } from "@testing-library/react"
import { createElement } from "react"
import { expect, test } from "vitest"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { beginCall } from "#local/backend/companion/companion.fixture.ts"
import { MARA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { installMainProcess } from "#testing/main-process.ts"
import { renderAppHook, renderPage, renderPageHook } from "#testing/render-app.tsx"
import { stopClock, until } from "#testing/time.ts"
import { captureStartRequestAtom } from "#web/desktop/recording/manual-start.ts"
import { at } from "#web/meetings/meetings.fixture.ts"
import { captureIndicatorState, type IndicatorFacts } from "./capture-indicator-rules.ts"
import { captureState } from "./capture-state.fixture.ts"
import { useCaptureIndicator } from "./use-capture-indicator.ts"
import { CAPTURE_START_PENDING_MS } from "./use-pending-start-request.ts"
import { useServerUnreachable } from "./use-server-unreachable.ts"
import { useWaitingRoomReached } from "./use-waiting-room-reached.ts"

const BOT_ON_CALL: IndicatorFacts = {
  mode: "participant",
  isLive: true,
  status: "recording",
  desktopCaptureOver: false,
  capturePaused: false,
  isLeaving: false,
  waitingRoomReached: false,
}

test.each<[Partial<IndicatorFacts>, string]>([
  [{ capturePaused: true }, "onCall"],
  [{ status: "active" }, "onCallNotRecording"],
  [{ status: "joining" }, "joining"],
  [{ status: "joining", waitingRoomReached: true }, "waitingRoom"],
  [{ status: "joining", waitingRoomReached: true, isLeaving: true }, "leaving"],
  [{ isLive: false, status: null }, "neverAdded"],
  [{ isLive: false, status: "failed" }, "joinFailed"],
  [{ isLive: false, status: "ended", isLeaving: true }, "notOnCall"],
  [{ mode: "notetaker", isLive: false, status: "ended" }, "neverStarted"],
])("%o shows %s", (facts, state) => {
  expect(captureIndicatorState({ ...BOT_ON_CALL, ...facts })).toBe(state)
})

test("the indicator follows this computer's capture before the backend knows of a change, and can stop it", async () => {
  const backend = await connectToLocalBackend()
  const { call, thread } = beginCall(backend.world)
  const main = installMainProcess({ [IpcChannel.CaptureStateGet]: captureState("capturing", call.id) })
  const { result } = await renderAppHook(() => useCaptureIndicator(thread.id), { backend })
  await until(() => result.current.state === "transcribing")
  expect(result.current).toMatchObject({ mode: "notetaker", settled: true, levelSource: { kind: "desktop" } })

  await main.push(IpcChannel.CaptureStateChanged, captureState("paused", call.id))
  expect(result.current).toMatchObject({ state: "paused", bridgeCapturePaused: true })
  act(result.current.onStop)
  await until(() => main.sentOn(IpcChannel.RecordingStop).length === 1)
  await main.push(IpcChannel.CaptureStateChanged, captureState("stopping", call.id))
  expect(result.current).toMatchObject({ state: "transcribing", captureStopping: true })
  await main.push(IpcChannel.CaptureStateChanged, captureState("stopped", call.id))
  expect(result.current).toMatchObject({ state: "neverStarted", notetakerNeverCaptured: false })
})

test("a capture that isn't bound yet counts as the thread's for a minute after its start from there", async () => {
  const [backend, advance] = [await connectToLocalBackend(), stopClock()]
  const main = installMainProcess({ [IpcChannel.CaptureStateGet]: null })
  const { call, thread } = beginCall(backend.world)
  backend.world.calls.end(call)
  const { registry, result } = await renderAppHook(() => useCaptureIndicator(thread.id, "notetaker"), { backend })
  await until(() => result.current.notetakerNeverCaptured)

  await main.push(IpcChannel.CaptureStateChanged, captureState("capturing", null))
  const other = backend.world.threads.add({ ownerId: MARA.id, title: "Other" })
  act(() => registry.set(captureStartRequestAtom, { threadId: other.id, requestedAt: Date.now() }))
  expect(result.current.captureStarting).toBe(false)
  act(() => registry.set(captureStartRequestAtom, { threadId: thread.id, requestedAt: Date.now() }))
  await advance(CAPTURE_START_PENDING_MS - 1000)
  expect(result.current).toMatchObject({ captureStarting: true, notetakerNeverCaptured: false })
  await advance(1000)
  expect(result.current.captureStarting).toBe(false)
})

test("a call whose recording was stopped isn't one that was never captured", async () => {
  const backend = await connectToLocalBackend()
  installMainProcess({ [IpcChannel.CaptureStateGet]: null })
  const { call, thread } = beginCall(backend.world)
  backend.world.calls.end(call)
  const unrecorded = backend.world.threads.add({ ownerId: MARA.id, title: "Other" })
  const useIndicators = () => ({
    stopped: useCaptureIndicator(thread.id, "notetaker"),
    unrecorded: useCaptureIndicator(unrecorded.id, "notetaker"),
  })
  const { result } = await renderAppHook(useIndicators, { backend, flags: { on_call_actions_enabled: true } })
  await until(() => result.current.stopped.settled && result.current.unrecorded.notetakerNeverCaptured)
  expect(result.current.stopped.notetakerNeverCaptured).toBe(false)
})

test("a view that opens later knows of an outage, and of a recovery that came while no view was open", async () => {
  const main = installMainProcess()
  const View = () => String(useServerUnreachable())
  const { container, rerender } = await renderPage(createElement(View))
  await main.push(IpcChannel.CaptureStateChanged, { serverUnreachable: true })
  expect(container.textContent).toBe("true")
  rerender(null)
  await main.push(IpcChannel.CaptureStateChanged, { serverUnreachable: false })
  rerender(createElement(View))
  expect(container.textContent).toBe("false")
})

test.each([
  ["by the backend's clock, however wrong this computer's is", { joiningSince: at(0), serverNow: at(50) }, 10_000],
  ["from its first sight, when the backend names no start", { serverNow: at(50) }, 60_000],
])("the waiting room is reached after a minute of joining, %s", async (_, session, afterMs) => {
  const advance = stopClock()
  const { rerender, result } = await renderPageHook(
    ({ isJoining = true, seen = session }) => useWaitingRoomReached(isJoining, true, "s", seen),
    { props: {} as { isJoining?: boolean; seen?: typeof session } },
  )
  await advance(5000)
  rerender({ seen: { ...session, serverNow: at(55) } })
  await advance(afterMs - 5001)
  expect(result.current).toBe(false)
  await advance(1)
  expect(result.current).toBe(true)
  rerender({ isJoining: false })
  rerender({})
  expect(result.current).toBe(false)
})
