// @vitest-environment happy-dom
import { act } from "@testing-library/react"
import { expect, test } from "vitest"
import { beginCall } from "#local/backend/companion/companion.fixture.ts"
import { MARA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderAppHook, renderPageHook } from "#testing/render-app.tsx"
import { answer, connectToScript, frames } from "#testing/scripted-server.ts"
import { recordTimeouts, stopClock, until } from "#testing/time.ts"
import { callBotSessionsAtom } from "#web/meetings/bots/call-bot-sessions.ts"
import { sessionsRestoredAtom } from "#web/meetings/bots/use-global-session-restore.ts"
import { botSession, ZOOM } from "#web/meetings/meetings.fixture.ts"
import { useCallCompanion } from "./use-call-companion.ts"
import { CALL_SESSION_REFRESH_MS, useCallSession } from "./use-call-session.ts"
import { useLiveParticipants } from "./use-live-participants.ts"
import { useIsThreadCallSession } from "./use-thread-call-session.ts"

test("a desktop recording is found after the bot read fails, and polled alone until it has ended", async () => {
  const [backend, advance] = [await connectToLocalBackend(), stopClock()]
  const { call } = beginCall(backend.world)
  const { controls, registry, result, world } = await renderAppHook(() => useCallSession(call.id), { backend })
  expect(result.current.isLoading).toBe(true)
  await until(() => result.current.isActive)

  world.calls.end(call)
  await advance(CALL_SESSION_REFRESH_MS)
  await until(() => result.current.isEnded)
  await advance(10 * CALL_SESSION_REFRESH_MS)
  expect([/call-bots\/sessions/, /desktop\/sessions/].map((path) => controls.requestsTo(path).length)).toEqual([1, 2])
  expect(registry.get(callBotSessionsAtom)).toEqual([])
})

test("a bot's session goes into the page's list, also when its first read fails", async () => {
  const [backend, advance, timeouts] = [await connectToLocalBackend(), stopClock(), recordTimeouts()]
  const about = { ownerId: MARA.id, link: ` ${ZOOM} `, platform: "zoom", threadId: null, title: null }
  const { id } = backend.world.calls.addBotSession(about)
  backend.controls.addFault({ path: /call-bots\/sessions/, refuse: { status: 429 } })
  const { registry, result } = await renderAppHook(() => useCallSession(id), { backend })
  await until(() => timeouts.includes(CALL_SESSION_REFRESH_MS))
  await advance(CALL_SESSION_REFRESH_MS)
  await until(() => result.current.session)
  expect([result.current.session?.meetingLink, registry.get(callBotSessionsAtom).length]).toEqual([ZOOM, 1])
})

test.each([
  [true, "ended"],
  [false, null],
])("with on-call actions %s, a thread whose recording is over has the call state %s", async (isOn, callState) => {
  const backend = await connectToLocalBackend()
  const { call, thread } = beginCall(backend.world)
  backend.world.calls.end(call)
  const flags = { on_call_actions_enabled: isOn }
  const { controls, result } = await renderAppHook(() => useCallCompanion(thread.id), { backend, flags })
  expect(result.current.isLoading).toBe(isOn)
  await until(() => !result.current.isLoading)
  expect([result.current.callState, controls.requestsTo(/by-thread/).length]).toEqual([callState, Number(isOn)])
})

test("a session counts as a thread's only after the restore, and never when it is another thread's", async () => {
  const { registry, result } = await renderAppHook(() => useIsThreadCallSession("t"))
  expect(result.current("unlisted")).toBe(false)
  act(() => {
    registry.set(callBotSessionsAtom, [botSession("elsewhere")])
    registry.set(sessionsRestoredAtom, true)
  })
  expect(["unlisted", "elsewhere"].map(result.current)).toEqual([true, false])
})

test("whoever leaves stays listed; a broken stream starts over with an empty list, and a 404 ends it", async () => {
  const event = (eventType: string, providerId: number) => {
    const participant = { providerId, name: null, email: null, platform: null, isHost: false, role: "buyer" }
    const data = { organizationId: "o", botSessionId: "s", timestamp: "", eventType }
    return { type: "participant", data: { ...data, participant: { ...participant, status: "active" } } }
  }
  const { requests } = await connectToScript((request) =>
    requests.length === 1
      ? request.response.write(frames(event("join", 1), event("join", 2), event("leave", 1)))
      : answer(404)(request),
  )
  const [advance, timeouts] = [stopClock(), recordTimeouts()]
  const { result } = await renderPageHook(() => useLiveParticipants("s", true))
  await until(() => result.current.map(({ status }) => status).join() === "departed,active")

  requests[0]!.response.end(frames({ type: "error", data: "broken" }))
  await until(() => timeouts.includes(1000))
  await advance(1000)
  expect(result.current).toEqual([])
  await until(() => requests[1]?.response.writableFinished)
  for (let second = 0; second < 20; second++) await advance(1000)
  expect(timeouts).not.toContain(2000)
})
