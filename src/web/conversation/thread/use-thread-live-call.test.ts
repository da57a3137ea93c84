// @vitest-environment happy-dom
import { act } from "@testing-library/react"
import { expect, test } from "vitest"
import { ThreadId } from "#contract/common/identifiers.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderAppHook } from "#testing/render-app.tsx"
import { stopClock, until } from "#testing/time.ts"
import { callBotSessionsAtom } from "#web/meetings/bots/call-bot-sessions.ts"
import { sessionsRestoredAtom } from "#web/meetings/bots/use-global-session-restore.ts"
import { activeMeeting, botSession } from "#web/meetings/meetings.fixture.ts"
import { ACTIVE_MEETING_WAIT_MS, useThreadLiveCall } from "./use-thread-live-call.ts"

const ACTIVE_MEETING = /\/active$/

test("a thread has a call when the active meeting or a bot's session is its own", async () => {
  const backend = await connectToLocalBackend()
  // The fault answers with status 200, so it serves as a fixed reply: the active meeting belongs
  // to the thread "live".
  backend.controls.addFault({
    path: ACTIVE_MEETING,
    refuse: { status: 200, body: activeMeeting({ threadId: "live" }) },
  })
  const { registry, rerender, result } = await renderAppHook(useThreadLiveCall, { backend, props: "live" })
  // Greetings are picked at random, so the first one is kept to check that it stays the same once
  // the call is known.
  const { heading } = result.current
  await until(() => result.current.hasLiveCall)
  expect(result.current).toEqual({ hasLiveCall: true, canRender: true, heading })

  rerender("other")
  // The sessions haven't been marked as restored, so "other" may still turn out to have a call,
  // and its empty state can't be drawn yet.
  expect(result.current).toMatchObject({ hasLiveCall: false, canRender: false })
  act(() => registry.set(callBotSessionsAtom, [botSession("bot", { threadId: ThreadId.make("other") })]))
  expect(result.current.hasLiveCall).toBe(true)
})

test("a read of the active meeting that hangs is waited for only five seconds", async () => {
  const backend = await connectToLocalBackend()
  const advance = stopClock()
  // The delay of 8 s is longer than the wait of 5 s, so the read is still loading when the wait
  // runs out.
  backend.controls.addFault({ path: ACTIVE_MEETING, delayMs: 8000, times: 2 })
  const { registry, result } = await renderAppHook(useThreadLiveCall, { backend, props: "thread" })
  // With the sessions restored, the hanging read is the only thing that holds `canRender` back.
  act(() => registry.set(sessionsRestoredAtom, true))
  await until(() => backend.controls.requestsTo(ACTIVE_MEETING).length > 0)
  await advance(ACTIVE_MEETING_WAIT_MS - 1)
  expect(result.current.canRender).toBe(false)
  await advance(1)
  expect(result.current.canRender).toBe(true)
  backend.controls.clearFaults()
  await advance(10_000) // The backend can't stop while it delays a request.
})
