// @vitest-environment happy-dom
import { act } from "@testing-library/react"
import { useLayoutEffect } from "react"
import { expect, onTestFinished, test, vi } from "vitest"
import { MARA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderApp } from "#testing/render-app.tsx"
import { recordTimeouts, stopClock, until } from "#testing/time.ts"
import { makeUserSession, setCurrentUserSession } from "#web/base/auth/user-session.ts"
import { PracticeCallPortProvider } from "./practice-call-port-provider.tsx"
import { usePracticeCall, useSettledPracticeEventProps } from "./use-practice-call.ts"
import { END_PRACTICE_CALL_PROMPT, usePracticeEndRouting } from "./use-practice-end-routing.ts"

const ANY_REQUEST = /practice-calls/
/**
 * Matches the two writes only, so reads of the state are not counted among them.
 */
const WRITES = /\/(actions|end)$/
/**
 * This tag is not one of the final refusals, so an action that gets it is tried again.
 */
const FAILED = { status: 503, body: { _tag: "PracticeCallFailed", message: "Busy" } }

/** A thread view with nothing open yet; `open` shows a thread without waiting for its state. */
const threadView = async (isEnabled = true) => {
  const backend = await connectToLocalBackend()
  const addThread = () => backend.world.threads.add({ ownerId: MARA.id, title: "Thread" }).id
  // Only the first thread is started as a practice call; the other one stays ordinary.
  const [practiceId, ordinaryId] = [addThread(), addThread()]
  backend.world.practiceCalls.start(practiceId)
  const [select, onEnded] = [vi.fn<(label: string, purpose: string) => void>(), vi.fn<() => void>()]

  const useView = (threadId: string | null) => {
    const call = usePracticeCall(threadId)
    const selectChip = usePracticeEndRouting(threadId, call, select, onEnded)
    return { ...call, selectChip, eventProps: useSettledPracticeEventProps(threadId) }
  }
  // One object for the whole test, updated in place, so a test can destructure it once and still
  // read current values from it.
  const view = {} as ReturnType<typeof useView>
  const View = ({ threadId }: { readonly threadId: string | null }) => {
    const current = useView(threadId)
    // Without a dependency list this runs after every commit. The void keeps React from taking the
    // object for a cleanup function.
    useLayoutEffect(() => void Object.assign(view, current))
    return null
  }
  const page = (threadId: string | null) => (
    <PracticeCallPortProvider>
      <View threadId={threadId} />
    </PracticeCallPortProvider>
  )
  // Starts without a thread, so that a test can look at the state between opening a thread and the
  // answer.
  const app = await renderApp(page(null), { backend, flags: { enable_conversational_onboarding: isEnabled } })
  const open = (threadId: string) => app.rerender(page(threadId))
  // Each payload has a single field, action or label, so its first value tells which write was
  // sent.
  const written = () => app.controls.requestsTo(WRITES).map(({ body }) => Object.values(JSON.parse(body))[0])
  return { ...app, view, open, written, practiceId, ordinaryId, select, onEnded }
}

test("with the flag off no thread is a practice call, and nothing is requested", async () => {
  const { controls, open, practiceId, view } = await threadView(false)
  open(practiceId)
  // No wait is needed: the port for the disabled flag holds an atom that has already succeeded
  // with null.
  expect(view).toMatchObject({ practice: false, settled: true })
  await view.recordAction("brought_on")
  expect(controls.requestsTo(ANY_REQUEST)).toEqual([])
})

test("an action is retried after 1 s and 2 s while the next one waits, and each reloads the state", async () => {
  const { controls, open, practiceId, view, written } = await threadView()
  open(practiceId)
  await until(() => view.settled)
  expect(view).toMatchObject({ practice: true, waitingFor: "brought_on", eventProps: { practice: true } })

  // The clock is stopped only once the state has loaded, so the timeouts recorded from here on
  // belong to the writes.
  const advance = stopClock()
  const timeouts = recordTimeouts()
  // Two refusals use up the two retries that are allowed, and the third try succeeds.
  controls.addFault({ path: WRITES, refuse: FAILED, times: 2 })
  // Both share one write key, so the second is held back until the first has finished its retries
  // and its reload.
  const both = Promise.all([view.recordAction("brought_on"), view.recordAction("help_me_respond")])
  for (const delay of [1000, 2000]) {
    await until(() => timeouts.includes(delay))
    // Checked before each delay passes: the second action must not overtake the first one while
    // that waits to be retried.
    expect(written()).not.toContain("help_me_respond")
    await advance(delay)
  }
  await act(() => both)
  expect(written()).toEqual(["brought_on", "brought_on", "brought_on", "help_me_respond"])
  expect(view).toMatchObject({ orvoBroughtOn: true, waitingFor: "panel_opened" })
})

test("an action is not retried with the next user's token", async () => {
  const { controls, open, practiceId, view, written } = await threadView()
  open(practiceId)
  await until(() => view.settled)
  const session = makeUserSession(() => setCurrentUserSession(undefined))
  setCurrentUserSession(session)
  onTestFinished(session.end)

  const advance = stopClock()
  const timeouts = recordTimeouts()
  controls.addFault({ path: WRITES, refuse: FAILED })
  void view.recordAction("brought_on")
  await until(() => timeouts.includes(1000))
  // The session ends during the 1 s wait, so the retry that is due afterwards must not be sent.
  session.end()
  await advance(1000)
  vi.useRealTimers()
  // Gives a wrongly sent retry 100 ms of real time to show up before the writes are counted.
  await act(() => new Promise((resolve) => setTimeout(resolve, 100)))
  expect(written()).toEqual(["brought_on"])
})

// The first two tags are final for an action. The end has no retries at all, so even the tag that
// an action would retry is sent once.
test.each([
  ["an action", 403, "PracticeCallUnavailable"],
  ["an action", 404, "PracticeCallNotFound"],
  ["the end", 503, "PracticeCallFailed"],
])("%s that is refused with %i is sent once, and doesn't reject", async (operation, status, _tag) => {
  const { controls, open, practiceId, view, written } = await threadView()
  open(practiceId)
  await until(() => view.settled)
  // The reload after it fails too, which must not turn the practice call into a real one.
  controls.addFault({ path: ANY_REQUEST, refuse: { status, body: { _tag, message: "No" } }, times: 2 })
  await act(() => (operation === "the end" ? view.end("End") : view.recordAction("asked")))
  // The practice flag stays true because a failed reload keeps the state that was read before.
  expect([written().length, view.practice, view.ended]).toEqual([1, true, false])
})

test("the end chip waits for the state and then ends the practice call; other chips don't wait", async () => {
  const { onEnded, open, practiceId, select, view, written } = await threadView()
  open(practiceId)
  expect(view).toMatchObject({ settled: false, eventProps: null })
  // The state is still unknown, so this chip is queued, while the next one goes straight through
  // although it was chosen later.
  view.selectChip(END_PRACTICE_CALL_PROMPT, "reply")
  view.selectChip("Catch me up", "reply")
  expect(select.mock.calls).toEqual([["Catch me up", "reply"]])
  await until(() => onEnded.mock.calls.length > 0 && view.ended)
  // The count is still 1: the queued end chip went to the backend and never reached the ordinary
  // handler.
  expect([written(), select.mock.calls.length]).toEqual([[END_PRACTICE_CALL_PROMPT], 1])
})

test.each([
  ["an ordinary thread", false],
  ["a thread whose state can't be read", true],
])("in %s the end chip is an ordinary chip, and no action is sent", async (_name, fails) => {
  const { controls, open, ordinaryId, practiceId, select, view, written } = await threadView()
  if (fails) controls.addFault({ path: ANY_REQUEST, refuse: FAILED })
  open(fails ? practiceId : ordinaryId)
  // Chosen before the state has settled, so the decision what the chip means is made only
  // afterwards.
  view.selectChip(END_PRACTICE_CALL_PROMPT, "reply")
  await until(() => view.settled)
  await view.recordAction("asked")
  // The event properties are empty rather than null, which would mean that the state is still
  // unknown.
  expect([select.mock.calls, written(), view.eventProps]).toEqual([[[END_PRACTICE_CALL_PROMPT, "reply"]], [], {}])
})

test("a chip that still waits is discarded when another thread opens", async () => {
  const { open, ordinaryId, practiceId, select, view } = await threadView()
  open(practiceId)
  view.selectChip(END_PRACTICE_CALL_PROMPT, "reply")
  // The thread id is the key of the queue, so changing it empties the queue before the new thread
  // settles.
  open(ordinaryId)
  await until(() => view.settled)
  expect(select).not.toHaveBeenCalled()
})
