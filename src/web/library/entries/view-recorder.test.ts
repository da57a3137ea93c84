/*
 * Checks on a fake clock when view records leave and which ones are held back. Both kinds of
 * recorder write to the same sort of list, whose strings give the second, the action and the
 * entry's type.
 */
import { expect, onTestFinished, test, vi } from "vitest"
import { AgendaId } from "#web/api/agendas/agenda-id.ts"
import { makeAgendaViewReporter, makeViewRecorder, type SendView } from "./view-recorder.ts"

const agendaId = AgendaId.make("4b7a2c1e-6f0d-4a55-8a2b-0c9f1e2d3a09")
const [ONE, OTHER] = [`agenda:${agendaId}`, "call_artifact:summary:7"]

/** `sent` lists each record with the second in which it left. */
const recording = () => {
  vi.useFakeTimers({ now: 0, toFake: ["setTimeout", "clearTimeout", "Date"] })
  onTestFinished(() => void vi.useRealTimers())
  const sent: Array<string> = []
  const send: SendView = (ref, close) => void sent.push(`${Date.now() / 1000} ${close ? "close" : "view"} ${ref.type}`)
  return { sent, send, wait: (seconds: number) => void vi.advanceTimersByTime(seconds * 1000) }
}

test("an entry that keeps changing is recorded once a minute, and not when it shows the recorded version again", () => {
  const { send, sent, wait } = recording()
  const recorder = makeViewRecorder(send)
  recorder.enter(ONE)
  for (let version = 0; version < 24; version++) {
    recorder.show(String(version))
    wait(5)
  }
  // The timer has just recorded "23" at 120 s. Showing "24" sets one for 180 s, but "23" is back
  // by then, so nothing is sent.
  recorder.show("24")
  recorder.show("23")
  wait(100)
  expect(sent).toEqual(["0 view agenda", "60 view agenda", "120 view agenda"])
})

test("a view sends one close: none when its effects are only re-run, and none when it has shown nothing", () => {
  const { send, sent, wait } = recording()
  const recorder = makeViewRecorder(send)
  for (const key of [ONE, ONE, OTHER]) {
    recorder.leave()
    recorder.enter(key)
    recorder.show("1")
    wait(1)
  }
  // This version waits for 62 s, and the close at 3 s clears its timer.
  recorder.show("2")
  recorder.leave()
  wait(100)
  recorder.enter(ONE)
  recorder.leave()
  wait(1)
  expect(sent).toEqual(["0 view agenda", "2 close agenda", "2 view call_artifact", "3 close call_artifact"])
})

test("newer revisions of an agenda are recorded at most once a minute, and every close is sent", () => {
  const { send, sent, wait } = recording()
  const { report } = makeAgendaViewReporter(send)
  // Each number is the wait after a report, so they come at 0, 1, 11, 21, 221, 222 and 223 s. The
  // one at 11 sets a timer for 61, which the one at 21 leaves alone. The close at 223 drops the
  // one waiting since 222.
  const steps = [
    ["closed", 1],
    ["shown_newer", 10],
    ["shown_newer", 10],
    ["shown_newer", 200],
    ["shown_newer", 1],
    ["shown_newer", 1],
    ["closed", 100],
  ] as const
  for (const [kind, seconds] of steps) {
    report({ kind, agendaId })
    wait(seconds)
  }
  expect(sent).toEqual(["0 close agenda", "1 view agenda", "61 view agenda", "221 view agenda", "223 close agenda"])
})
