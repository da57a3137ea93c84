// @vitest-environment happy-dom
import { expect, onTestFinished, test, vi } from "vitest"
import { MARA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderPageHook } from "#testing/render-app.tsx"
import { stopClock, until } from "#testing/time.ts"
import { reachBackendOver } from "#web/api/streams/few-connections.fixture.ts"
import { useTranscriptActivityLevel } from "./capture-levels.ts"

test("fresh transcript entries give a level for 1.5 s; old ones, and those of an earlier session, give none", async () => {
  const advance = stopClock()
  // The backend reads the stopped clock as well, so the age of an entry grows only when the test
  // advances the time.
  const { world } = await connectToLocalBackend({ now: () => Date.now() })
  const call = world.calls.addRecording(MARA.id, {})
  const say = (text: string) => world.calls.addUtterance(call, { participantId: "Ada", text, isFinal: true })
  say("Said before")
  // After 5 s the entry is older than the 4 s that count as fresh, so its replay on connecting
  // must give no level.
  await advance(5000)

  const levels = new Set<number>()
  // Collects the level of every render, so that even a short rise caused by the replay would be
  // noticed.
  const useLevel = (sessionId: string | null) => {
    const level = useTranscriptActivityLevel(sessionId)
    levels.add(level)
    return level
  }
  const { rerender, result } = await renderPageHook(useLevel, { props: call.id as string | null })
  say("Twenty-three characters")
  await until(() => result.current > 0)
  // The text has 23 characters: 23 % 10 = 3, and 0.5 + 0.3 × 0.5 = 0.65.
  expect([...levels]).toEqual([0, 0.65])
  await advance(1499)
  expect(result.current).toBe(0.65)
  await advance(1)
  expect(result.current).toBe(0)

  say("Again")
  await until(() => result.current > 0)
  // The level held is that of the earlier session, so it reads as 0 at once, without waiting for
  // the 1.5 s to pass.
  rerender(null)
  expect(result.current).toBe(0)
})

test("over HTTP/1.1, the meter of a bot's call needs no connection while its page is hidden", async () => {
  await reachBackendOver("http/1.1")
  const { controls, world } = await connectToLocalBackend()
  const call = world.calls.addRecording(MARA.id, {})
  await renderPageHook(() => useTranscriptActivityLevel(call.id))
  const openings = () => controls.requestsTo(/^\/api\/v1\/transcript\//).length
  await until(() => openings() === 1)
  const hidden = vi.spyOn(document, "hidden", "get")
  onTestFinished(() => hidden.mockRestore())
  for (const isHidden of [true, false]) {
    hidden.mockReturnValue(isHidden)
    document.dispatchEvent(new Event("visibilitychange"))
  }
  await until(() => openings() > 1)
  // One opening at the start and one after the page is shown again: the stream was given up while
  // hidden.
  expect(openings()).toBe(2)
})
