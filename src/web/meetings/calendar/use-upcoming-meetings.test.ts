// @vitest-environment happy-dom
import { act } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import { MARA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { recordConsole } from "#testing/page.ts"
import { renderPageHook } from "#testing/render-app.tsx"
import { stopClock, until } from "#testing/time.ts"
import { CLOCK_TICK_MS } from "#web/api/hooks/use-clock.ts"
import { READ_RETRY } from "#web/api/hooks/use-query.ts"
import { useCalendarConnectionStatus } from "#web/connectors/calendar/use-calendar-connection-status.ts"
import { useUpcomingMeetings } from "./use-upcoming-meetings.ts"

const MEETINGS = "/api/v1/calendar/meetings"
const STREAM = "/api/v1/calendar/events/stream"

test("all views share one read and one stream, follow the calendar, and keep the list when a read fails", async () => {
  const { world, controls } = await connectToLocalBackend()
  const { result } = await renderPageHook(function useTwoViews() {
    const { isConnected } = useCalendarConnectionStatus()
    useUpcomingMeetings(isConnected)
    return useUpcomingMeetings(isConnected)
  })
  await until(() => result.current.meetings.length > 0 && controls.requestsTo(STREAM).length > 0)
  world.calendar.addMeeting(MARA, { id: "added", title: "Added", startsInMinutes: 30 })
  await until(() => result.current.allUpcomingEventIds.includes("added"))
  expect([controls.requestsTo(MEETINGS).length, controls.requestsTo(STREAM).length]).toEqual([2, 1])

  const { meetings } = result.current
  controls.addFault({ path: MEETINGS, refuse: { status: 500 } })
  act(result.current.refetch)
  await until(() => result.current.hasError)
  act(result.current.refetch)
  await until(() => !result.current.hasError)
  expect(result.current.meetings).toBe(meetings)
})

test("a change is shown soon after a failed read, not only with the next poll", async () => {
  const { controls, world } = await connectToLocalBackend()
  const advance = stopClock()
  const { result } = await renderPageHook(() => useUpcomingMeetings(true))
  await until(() => result.current.meetings.length > 0 && controls.requestsTo(STREAM).length > 0)
  controls.addFault({ path: MEETINGS, refuse: { status: 503 } })
  world.calendar.addMeeting(MARA, { id: "added", title: "Added", startsInMinutes: 30 })
  await until(() => result.current.hasError)
  await advance(READ_RETRY.firstMs)
  await until(() => !result.current.hasError)
  expect(result.current.allUpcomingEventIds).toContain("added")
})

test("after midnight the window moves on, and a view that opens while that read fails shows the last list", async () => {
  const { controls } = await connectToLocalBackend()
  const advance = stopClock()
  vi.setSystemTime(new Date().setHours(23, 59, 50))
  const useViews = (isSecondOpen: boolean) => [useUpcomingMeetings(true), useUpcomingMeetings(isSecondOpen)] as const
  const { result, rerender } = await renderPageHook(useViews, { props: false })
  await until(() => result.current[0].meetings.length > 0 && controls.requestsTo(STREAM).length > 0)
  const { meetings } = result.current[0]

  controls.addFault({ path: MEETINGS, refuse: { status: 500 } })
  await advance(CLOCK_TICK_MS)
  rerender(true)
  await until(() => result.current[1].hasError)
  expect(result.current[1].meetings).toBe(meetings)
  expect([controls.requestsTo(MEETINGS).length, controls.requestsTo(STREAM).length]).toEqual([2, 1])
})

test("a stream that fails is opened again after 3 to 5 s, until the last view has gone", async () => {
  const { controls } = await connectToLocalBackend()
  controls.addFault({ path: STREAM, times: Infinity, refuse: { status: 500 } })
  const [advance, warnings] = [stopClock(), recordConsole("warn")]
  const { registry, unmount } = await renderPageHook(() => useUpcomingMeetings(true))
  await until(() => warnings.length === 1)
  await advance(2999)
  expect(controls.requestsTo(STREAM)).toHaveLength(1)
  await advance(2001)
  await until(() => warnings.length === 2)
  unmount()
  await until(() => registry.getNodes().size === 0)
  await advance(60_000)
  expect(controls.requestsTo(STREAM)).toHaveLength(2)
})

test("a meeting that was added while the stream was down shows once it is open again", async () => {
  const { controls, world } = await connectToLocalBackend()
  controls.addFault({ path: STREAM, refuse: { status: 500 } })
  const [advance, warnings] = [stopClock(), recordConsole("warn")]
  const { result } = await renderPageHook(() => useUpcomingMeetings(true))
  await until(() => warnings.length === 1 && result.current.meetings.length > 0)
  world.calendar.addMeeting(MARA, { id: "missed", title: "Missed", startsInMinutes: 30 })
  await advance(5000)
  await until(() => result.current.allUpcomingEventIds.includes("missed"))
  expect(controls.requestsTo(MEETINGS)).toHaveLength(2)
})

test("a calendar that was disconnected elsewhere is no longer shown as connected", async () => {
  const { world } = await connectToLocalBackend()
  const { result } = await renderPageHook(function useCalendar() {
    const { isConnected } = useCalendarConnectionStatus()
    return { isConnected, ...useUpcomingMeetings(isConnected) }
  })
  await until(() => result.current.meetings.length > 0)
  world.calendar.providers.delete(MARA.id)
  act(result.current.refetch)
  await until(() => !result.current.isConnected)
  expect(result.current.meetings).toEqual([])
})
