// @vitest-environment happy-dom
import { act } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { MARA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { installDesktop } from "#testing/page.ts"
import { renderPageHook } from "#testing/render-app.tsx"
import { stopClock, until } from "#testing/time.ts"
import { useUpcomingMeetings } from "../calendar/use-upcoming-meetings.ts"
import { MEETING, ZOOM } from "../meetings.fixture.ts"
import { makeOverrideLookups } from "./override-lookups.ts"
import { callPreferencesWindow, HOUR_MS, useMeetingCallPreferences } from "./use-meeting-call-preferences.ts"
import { useModeChoice } from "./use-mode-choice.ts"
import { usePerMeetingOverrides } from "./use-per-meeting-overrides.ts"
import { usePreferencesReread } from "./use-preferences-reread.ts"

const REVIEW = { id: "event-vessim-freight-pilot-review", seriesId: null }
const PREFERENCES = "/api/v1/call-bots/meeting-call-preferences"

const useBoth = () => ({
  ...usePerMeetingOverrides(),
  preferences: useMeetingCallPreferences({ enabled: true, userId: MARA.id }),
})

test("an override is written and cleared, and the meeting's preference follows it", async () => {
  const { controls } = await connectToLocalBackend()
  const { result } = await renderPageHook(useBoth)
  const modes = () =>
    `${result.current.getMeetingOverride(REVIEW)} ${result.current.preferences.getPreference(REVIEW)?.effectiveMode}`
  const set = (calendarEventId: string) =>
    act(() => result.current.setOverride({ calendarEventId, mode: "do_not_record" }))

  expect(await set(REVIEW.id)).toBe("saved")
  await until(() => modes() === "do_not_record do_not_record")
  expect(await act(() => result.current.clearOverride(REVIEW.id, "occurrence"))).toBe(true)
  await until(() => modes() === "null notetaker")

  expect([await set("series-forecast"), result.current.saveError]).toEqual(["series_only", null])
  controls.addFault({ method: "PUT", path: /overrides/, refuse: { status: 500 } })
  expect([await set(REVIEW.id), result.current.saveError?.message]).toEqual([
    "failed",
    "Failed to set per-meeting override",
  ])

  controls.addFault({ method: "GET", path: /overrides/, refuse: { status: 500 }, times: Infinity })
  act(result.current.refresh)
  await until(() => !result.current.overridesReady)
})

test("a choice in a meeting's row replaces one that another view is still saving", async () => {
  const { controls, world } = await connectToLocalBackend()
  const stored = world.preferences.of(MARA.id)
  const calendarEventId = REVIEW.id
  stored.overrides = [{ scope: "occurrence", calendarEventId, seriesId: null, mode: "do_not_record" }]
  const input = {
    meeting: { ...MEETING, id: calendarEventId },
    meetings: [],
    platform: "desktop",
    defaultMode: "notetaker",
  } as const
  const { result } = await renderPageHook(() => ({ chip: usePerMeetingOverrides(), row: useModeChoice(input) }))
  await until(() => result.current.row.isKnown)
  const answer = controls.hold({ method: "PUT", path: /overrides/ })
  act(() => {
    void result.current.chip.setOverride({ calendarEventId, mode: "call_participant" })
    result.current.row.choose({ scope: "occurrence", selected: "do_not_record", resetToDefault: false })
  })
  answer()
  const saves = () => controls.requestsTo(/overrides/).filter(({ method }) => method === "PUT")
  await until(() => saves().length === 2 && stored.overrides[0]?.mode !== "call_participant")
  expect(stored.overrides).toMatchObject([{ mode: "do_not_record" }])
})

test("a choice made in another window shows when the user returns to this one, also in the tray", async () => {
  const { world } = await connectToLocalBackend()
  const { sent } = installDesktop()
  const { result } = await renderPageHook(() => {
    usePreferencesReread()
    return usePerMeetingOverrides()
  })
  await until(() => result.current.overridesReady)
  const override = { scope: "occurrence", calendarEventId: REVIEW.id, seriesId: null, mode: "do_not_record" } as const
  world.preferences.of(MARA.id).overrides = [override]
  act(() => void window.dispatchEvent(new Event("focus")))
  await until(() => result.current.getMeetingOverride(REVIEW))
  expect(result.current.getMeetingOverride(REVIEW)).toBe("do_not_record")
  expect(sent.map(([channel]) => channel)).toContain(IpcChannel.SettingsChanged)
})

test("the bot can join a meeting as soon as that gets a link", async () => {
  const { controls, world } = await connectToLocalBackend()
  const fields = { id: "call", title: "Call", startsInMinutes: 30 }
  const meeting = world.calendar.addMeeting(MARA, fields)
  const { result } = await renderPageHook(() => {
    useUpcomingMeetings(true)
    return useMeetingCallPreferences({ enabled: true, userId: MARA.id })
  })
  const canJoin = () => result.current.getPreference(meeting)?.botAvailable
  await until(() => canJoin() === false && controls.requestsTo("/api/v1/calendar/events/stream").length > 0)
  world.calendar.removeMeeting(meeting)
  world.calendar.addMeeting(MARA, { ...fields, meetingLink: ZOOM })
  await until(canJoin)
  expect(result.current.getPreference(meeting)).toMatchObject({ botAvailable: true })
})

test("preferences are read once an hour, and the last answer stands in for every view while the next fails", async () => {
  const { controls } = await connectToLocalBackend()
  const advance = stopClock()
  vi.setSystemTime(Math.floor(Date.now() / HOUR_MS) * HOUR_MS)
  const useViews = (isSecondOpen: boolean) => [
    useMeetingCallPreferences({ enabled: true, userId: MARA.id }),
    useMeetingCallPreferences({ enabled: isSecondOpen, userId: MARA.id }),
  ]
  const { result, rerender } = await renderPageHook(useViews, { props: false })
  await until(() => result.current[0]?.ready)
  controls.addFault({ path: PREFERENCES, refuse: { status: 500 } })
  await advance(HOUR_MS - 1)
  expect(controls.requestsTo(PREFERENCES)).toHaveLength(1)
  await advance(1)
  rerender(true)
  await until(() => controls.requestsTo(PREFERENCES).length === 2)
  for (const view of result.current) expect(view).toMatchObject({ ready: true, unavailable: false })
  expect(callPreferencesWindow(Date.parse("2026-03-01T10:59:00Z"))).toEqual({
    start: new Date("2026-03-01T09:45:00Z"),
    end: new Date("2026-03-08T10:00:00Z"),
  })
})

test("a series' other occurrences count until they are over", () => {
  const ids = ["own", "undated", "s_20260301T080000Z", "s_20260301T100000Z", "ended", "just-ended"]
  const rows = ids.map((calendarEventId) => ({ calendarEventId, seriesId: "s", mode: "notetaker" as const }))
  const ends = new Map([
    ["ended", new Date("2026-03-01T11:44:00Z")],
    ["just-ended", new Date("2026-03-01T11:45:00Z")],
  ])
  const siblings = makeOverrideLookups(rows).getSiblingOccurrenceOverrides(
    "s",
    "own",
    new Date("2026-03-01T12:00:00Z"),
    ends,
  )
  expect(siblings.map(({ calendarEventId }) => calendarEventId)).toEqual([
    "undated",
    "s_20260301T100000Z",
    "just-ended",
  ])
})
