// @vitest-environment happy-dom
import { act } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import { MARA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { installMainProcess } from "#testing/main-process.ts"
import { recordConsole } from "#testing/page.ts"
import { renderPage, renderPageHook } from "#testing/render-app.tsx"
import { until } from "#testing/time.ts"
import { makePracticeCallSource, practiceCallSource } from "./practice-call-source.ts"
import { PracticeDeletions } from "./practice-deletions.ts"
import { usePracticeCapture } from "./use-practice-capture.ts"

/**
 * Without a name, `toPracticeSegment` labels the speaker "You".
 */
const WORDS = { participantId: "1", participantName: null, utteranceId: "u1" }

/** A main process that opens a backend session for each capture, as the real one does, once `letStart` is called. */
const setUp = async () => {
  recordConsole("log")
  const { controls, world } = await connectToLocalBackend()
  const mayStart = Promise.withResolvers<void>()
  // `pop` gives null for a queued refusal but undefined for an empty list, so a start is refused
  // once per queued entry.
  const refusals: Array<null> = []
  let isRecording = false
  const main = installMainProcess({
    "onboarding:practice-capture-start": async () => {
      await mayStart.promise
      if (refusals.pop() === null || isRecording) return null
      isRecording = true
      return { sessionId: world.calls.addRecording(MARA.id, {}, "practice").id, threadId: null }
    },
    "onboarding:practice-capture-stop": () => endCapture(),
  })
  // Also serves as `closeWindow`: recording ends in the main process without the page being told,
  // so the page still holds its capture.
  const endCapture = () => {
    isRecording = false
    return {}
  }
  // The source is created once and then reused, so a test that left a capture running would pass
  // it on to the next.
  const page = await renderPageHook(() => usePracticeCapture(practiceCallSource()))
  return {
    ...page,
    controls,
    sessions: world.calls.recordings,
    closeWindow: endCapture,
    returnToWindow: () => main.push("app:focused"),
    refuseOnce: () => refusals.push(null),
    letStart: () => act(async () => mayStart.resolve()),
    // Needs a started capture, since it speaks into the first recording that the backend holds.
    say: (text: string, isFinal: boolean) =>
      world.calls.addUtterance(world.calls.recordings[0]!, { ...WORDS, text, isFinal }),
    starts: () => main.sentOn("onboarding:practice-capture-start").length,
    stops: () => main.sentOn("onboarding:practice-capture-stop").length,
  }
}

test("the first complete utterance ends the capture and deletes its session", async () => {
  const { letStart, result, say, sessions, starts, stops } = await setUp()
  await letStart()
  act(result.current.start)
  // The second `start` finds a capture in hand and does nothing.
  act(result.current.start)
  await until(() => result.current.phase === "live")
  say("Let's", false)
  await until(() => result.current.transcript.length > 0)
  say("Let's talk", false)
  say("Let's talk.", true)
  await until(() => sessions.length === 0)
  // The three versions share a speaker and a start time of 0, so each replaces the open one before
  // it and a single segment is left.
  expect(result.current.transcript).toMatchObject([{ speaker: "You", text: "Let's talk.", isFinal: true }])
  await act(async () => result.current.end())
  // The final utterance has already stopped the capture, so `end` awaits that same stop and only
  // moves the phase to "ended".
  expect([starts(), stops(), result.current.phase]).toEqual([1, 1, "ended"])
})

test.each(["end", "leave"])("a capture that starts after the user's %s is stopped at once", async (way) => {
  const { letStart, result, sessions, stops, unmount } = await setUp()
  act(result.current.start)
  if (way === "end") act(() => void result.current.end())
  else unmount()
  // No stop is sent yet, because `end` in `beginCapture` waits for the start to be answered.
  expect(stops()).toBe(0)
  await letStart()
  await until(() => stops() === 1 && sessions.length === 0)
})

test("a refused start is retried, and every capture is stopped", async () => {
  const warnings = recordConsole("warn")
  const { letStart, refuseOnce, result, sessions, stops } = await setUp()
  await letStart()
  refuseOnce()
  act(result.current.start)
  await until(() => warnings.length > 0)
  for (const count of [1, 2]) {
    act(result.current.start)
    await until(() => sessions.length === 1)
    await act(async () => result.current.end())
    await until(() => sessions.length === 0)
    // The refused start adds no stop, so the count equals that of the captures that did start.
    expect(stops()).toBe(count)
  }
})

test("a capture that ended with the window starts again when the user returns", async () => {
  const warnings = recordConsole("warn")
  const { closeWindow, letStart, refuseOnce, result, returnToWindow, say, sessions, starts } = await setUp()
  await letStart()
  await returnToWindow()
  expect(starts()).toBe(0)
  refuseOnce()
  act(result.current.start)
  await until(() => warnings.length > 0)
  await returnToWindow()
  await until(() => result.current.phase === "live")
  const [first] = sessions
  await returnToWindow()
  // The main process is still recording and refuses, so `reopen` keeps the session it had.
  expect(sessions).toEqual([first])

  closeWindow()
  await returnToWindow()
  await until(() => sessions.length === 1 && sessions[0] !== first)
  say("Let's talk.", true)
  await until(() => sessions.length === 0)
  expect(result.current.transcript).toMatchObject([{ text: "Let's talk." }])
  await returnToWindow()
  // One refused start, one that succeeds, one refused while recording and one after the window
  // closed make 4. The last return adds none, as the final utterance has ended the capture.
  expect(starts()).toBe(4)
})

test("a session whose deletion has failed is deleted after a restart, but not while its capture runs", async () => {
  const warnings = recordConsole("warn")
  const { controls, letStart, result, sessions } = await setUp()
  await letStart()
  act(result.current.start)
  await until(() => result.current.phase === "live")
  const running = await renderPage(<PracticeDeletions />)
  // `deleteEndedSessions` passes over the id that is stored as running.
  expect(sessions).toHaveLength(1)
  running.unmount()

  controls.addFault({ method: "DELETE", path: /\/desktop\/sessions\//, refuse: { status: 503 } })
  await act(async () => result.current.end())
  await until(() => warnings.length > 0)
  // The 503 leaves the id in the held list, which the next mount of `PracticeDeletions` works
  // through.
  expect(sessions).toHaveLength(1)
  await renderPage(<PracticeDeletions />)
  await until(() => sessions.length === 0)
})

test("a session whose capture ended with the app is deleted after a restart", async () => {
  const { letStart, result, sessions } = await setUp()
  await letStart()
  act(result.current.start)
  await until(() => result.current.phase === "live")
  // Stands for the quit app: without the stored running id, the held session counts as ended,
  // while the held list in `localStorage` survives.
  sessionStorage.clear()
  await renderPage(<PracticeDeletions />)
  await expect.poll(() => sessions).toEqual([])
  await act(async () => result.current.end())
})

test("a session that the backend no longer has isn't deleted again", async () => {
  const { controls, letStart, result } = await setUp()
  await letStart()
  act(result.current.start)
  await until(() => result.current.phase === "live")
  const path = /\/desktop\/sessions\//
  // Answers each deletion with 404, which `deleteSession` takes as done, so it drops the id from
  // the held list.
  controls.addFault({ method: "DELETE", path, refuse: { status: 404 }, times: Infinity })
  await act(async () => result.current.end())
  await expect.poll(() => localStorage.getItem("orvo.onboarding.held-practice-sessions")).toBeNull()
})

test("a page that was reloaded while a capture started stops it", async () => {
  const stopCapture = vi.fn<() => Promise<void>>(async () => {})
  const ipc = { startCapture: () => new Promise<never>(() => {}), stopCapture }
  const deps = { ipc, api: { deletePracticeSession: async () => {} } }
  void makePracticeCallSource(deps).start()
  // The first source stores its marker before it asks for the capture, so the second, made as
  // after a reload, finds a capture to stop.
  await makePracticeCallSource(deps).stop()
  expect(stopCapture).toHaveBeenCalledOnce()
})
