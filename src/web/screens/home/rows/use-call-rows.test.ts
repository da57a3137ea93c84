// @vitest-environment happy-dom
import { expect, test } from "vitest"
import { MARA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderPageHook } from "#testing/render-app.tsx"
import { stopClock, until } from "#testing/time.ts"
import { useClock } from "#web/api/hooks/use-clock.ts"
import { UPCOMING_REFRESH_INTERVAL_MS, useUpcomingMeetings } from "#web/meetings/calendar/use-upcoming-meetings.ts"
import { ZOOM } from "#web/meetings/meetings.fixture.ts"
import { useOverMeetings } from "#web/meetings/relays/use-over-meetings.ts"
import { useCallRows } from "./use-call-rows.ts"

const MINUTE = 60_000

/** The first of two meetings on one link, which lasts 15 minutes, is attended by a bot or recorded by a desktop app. */
const joinFirstMeeting = async (nextStartsInMinutes: number, source: "bot" | "desktop" = "bot") => {
  const { world } = await connectToLocalBackend({ now: () => Date.now() })
  const advance = stopClock()
  world.calendar.meetings.length = 0
  const add = (id: string, startsInMinutes: number) =>
    world.calendar.addMeeting(MARA, { id, title: id, startsInMinutes, lastsMinutes: 15, meetingLink: ZOOM })
  add("first", 0)
  add("next", nextStartsInMinutes)
  const about = { ownerId: MARA.id, threadId: null, title: null, link: ZOOM, platform: "zoom" } as const
  const join = () => {
    if (source === "bot") return world.calls.addBotSession(about, 0)
    const { thread } = world.threads.forMeeting("first", { ownerId: MARA.id, title: "first", workspaceId: null })
    return world.calls.addRecording(MARA.id, { threadId: thread.id })
  }
  const call = join()
  const { result } = await renderPageHook(() => {
    const { ended, meetings } = useUpcomingMeetings(true)
    const rows = useCallRows(meetings, useClock())
    const states = Object.fromEntries([...rows].map(([id, { state }]) => [id, state.kind]))
    return { ended, over: useOverMeetings(), states }
  })
  await advance(MINUTE)
  await until(() => result.current.states["first"] === "recording")
  return { advance, call, join, result, world }
}

test("a short meeting that runs over doesn't end the next one on its link", async () => {
  const { advance, call, result, world } = await joinFirstMeeting(15)
  await advance(15 * MINUTE)
  world.calls.end(call)
  await advance(MINUTE)
  await until(() => result.current.states["first"] === "gone")
  await advance(UPCOMING_REFRESH_INTERVAL_MS)
  await until(() => result.current.ended.length > 0)
  expect([result.current.states, result.current.over]).toEqual([{ first: "gone", next: "not_started" }, ["first"]])
})

test("a call that is joined early belongs to the next meeting, not to the one on its link that is over", async () => {
  const { advance, call, join, result, world } = await joinFirstMeeting(25)
  await advance(13 * MINUTE)
  world.calls.end(call)
  await advance(UPCOMING_REFRESH_INTERVAL_MS)
  await until(() => result.current.ended.length > 0)
  const early = join()
  await advance(MINUTE)
  expect(result.current.states).toMatchObject({ first: "gone", next: "recording" })
  await advance(10 * MINUTE)
  world.calls.end(early)
  await advance(MINUTE)
  expect([result.current.states["next"], result.current.over]).toEqual(["gone", ["first", "next"]])
})

test.each(["bot", "desktop"] as const)(
  "a meeting that is in the calendar twice isn't offered again after its call ended early, attended by: %s",
  async (source) => {
    const { advance, call, result, world } = await joinFirstMeeting(0, source)
    world.calls.end(call)
    await advance(15 * MINUTE + UPCOMING_REFRESH_INTERVAL_MS)
    await until(() => result.current.ended.length > 0)
    await advance(MINUTE)
    expect([result.current.states, result.current.over]).toEqual([{ first: "gone", next: "gone" }, ["first", "next"]])
  },
)
