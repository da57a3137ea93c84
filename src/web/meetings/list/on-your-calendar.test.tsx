// @vitest-environment happy-dom
import { fireEvent, screen } from "@testing-library/react"
import type { ReactNode } from "react"
import { expect, onTestFinished, test, vi } from "vitest"
import { SUNNIVA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderApp, renderPage } from "#testing/render-app.tsx"
import { stopClock, until } from "#testing/time.ts"
import type { CalendarMeeting } from "#web/api/calendar/calendar-meeting.ts"
import { IMMINENT_CTAS } from "../actions/imminent-meeting.ts"
import { MEETING } from "../meetings.fixture.ts"
import { MeetingRow } from "./meeting-row.tsx"
import { OnYourCalendar, type OnYourCalendarProps } from "./on-your-calendar.tsx"
import { useCalendarFeed } from "./use-calendar-feed.ts"

/** Half an hour, from a local time in March. */
const meetingAt = (id: string, start: string): CalendarMeeting => {
  const startTime = new Date(`2026-03-${start}`)
  const times = { startTime: startTime.toISOString(), endTime: new Date(startTime.getTime() + 1_800_000).toISOString() }
  return { ...MEETING, ...times, id, title: id, participants: [], location: null, description: null, isAllDay: false }
}

const WEEK = [
  meetingAt("A", "04T09:00"),
  meetingAt("B", "04T09:12"),
  meetingAt("C", "04T14:00"),
  meetingAt("D", "05T10:00"),
]

const Calendar = (props: Partial<OnYourCalendarProps>) => (
  <OnYourCalendar
    meetings={WEEK}
    isCalendarConnected
    onActivateMeeting={() => {}}
    resolveImminentCta={() => ({ label: "Join" })}
    {...props}
  />
)

const startAt = async (time: string, props: Partial<OnYourCalendarProps> = {}) => {
  const advance = stopClock()
  vi.setSystemTime(new Date(`2026-03-${time}`))
  return { advance, ...(await renderPage(<Calendar {...props} />)) }
}

const rows = () => screen.queryAllByRole("listitem")
const rowTexts = () => rows().map(({ textContent }) => textContent.replace(/\s/g, " "))
const shownIds = () =>
  rows()
    .map(({ dataset }) => dataset.meetingId)
    .join("")
const click = (name: string) => fireEvent.click(screen.getByRole("button", { name }))

test("a meeting's button and time follow the clock", async () => {
  const onActivateMeeting = vi.fn<OnYourCalendarProps["onActivateMeeting"]>()
  const { advance } = await startAt("04T09:09:30", { onActivateMeeting })
  expect(rowTexts()).toEqual(["ANow – 9:30 AMJoin", "B9:12 AM – 9:42 AMPrep", "C2:00 PM – 2:30 PMPrep"])
  expect(rows().map(({ dataset }) => dataset.nextMeeting)).toEqual(["true", undefined, undefined])
  click("Prep for B")
  await advance(30_000)
  expect(rowTexts()[1]).toBe("B9:12 AM – 9:42 AMJoin")
  click("Join B")
  expect(onActivateMeeting.mock.calls).toEqual([
    [WEEK[1], "prep"],
    [WEEK[1], "open"],
  ])
})

test("a holiday is listed above the day's meetings, and the first of them stays the next one", async () => {
  const times = { startTime: new Date("2026-03-04T00:00").toISOString(), endTime: WEEK[3]!.startTime }
  const holiday = { ...WEEK[0]!, ...times, id: "H", title: "H", isAllDay: true, meetingLink: null }
  await startAt("04T09:05", { meetings: [holiday, WEEK[0]!] })
  expect(rowTexts()).toEqual(["HAll dayPrep", "ANow – 9:30 AMJoin"])
  expect(rows().map(({ dataset }) => dataset.nextMeeting)).toEqual([undefined, "true"])
})

test("an all-day event with a call is the next meeting until its day ends, also west of Greenwich", async () => {
  vi.stubEnv("TZ", "America/New_York")
  onTestFinished(() => void vi.unstubAllEnvs())
  const times = { startTime: "2026-03-04T00:00:00.000Z", endTime: "2026-03-05T00:00:00.000Z" }
  const workshop = { ...WEEK[0]!, ...times, id: "W", title: "W", isAllDay: true }
  const { advance } = await startAt("03T21:00", {
    meetings: [workshop, meetingAt("L", "04T22:00")],
    renderTune: (_meeting, { isFirstUpcoming }) => isFirstUpcoming && "first",
  })
  expect(rowTexts()).toEqual(["WAll dayPrepfirst", "L10:00 PM – 10:30 PMPrep"])
  vi.setSystemTime(new Date("2026-03-04T21:00"))
  await advance(30_000)
  expect(rows().map(({ dataset }) => dataset.nextMeeting)).toEqual(["true", undefined])
})

test("once a meeting is over, the one after it is the next one", async () => {
  await startAt("04T09:31", { meetings: [WEEK[0]!, meetingAt("N", "04T09:30")] })
  expect(rowTexts()).toEqual(["A9:00 AM – 9:30 AMPrep", "NNow – 10:00 AMJoin"])
  expect(rows().map(({ dataset }) => dataset.nextMeeting)).toEqual([undefined, "true"])
})

test("once a meeting's call is over, the one after it is the next one", async () => {
  const onActivateMeeting = vi.fn<OnYourCalendarProps["onActivateMeeting"]>()
  const resolveImminentCta = ({ id }: CalendarMeeting) => (id === "A" ? IMMINENT_CTAS.over : IMMINENT_CTAS.join)
  await startAt("04T09:09", { onActivateMeeting, resolveImminentCta })
  expect(rowTexts().slice(0, 2)).toEqual(["A9:00 AM – 9:30 AMOpen", "B9:12 AM – 9:42 AMPrep"])
  expect(document.querySelector("[data-next-meeting]")).toBeNull()
  click("Open A")
  expect(onActivateMeeting.mock.calls).toEqual([[WEEK[0], "open"]])
})

test("a meeting without a title gets a stand-in, in its row and in its button's name", async () => {
  await startAt("04T08:00", { meetings: [{ ...meetingAt("A", "04T09:00"), title: " " }] })
  expect(screen.getByRole("button", { name: "Prep for (No title)" }).closest("li")?.textContent).toMatch(
    /^\(No title\)/,
  )
})

test("the list shows the first day with meetings, then today's from midnight on, and the week on request", async () => {
  const { advance, rerender } = await startAt("03T12:00")
  expect(shownIds()).toBe("ABC")
  vi.setSystemTime(new Date("2026-03-04T23:59:45"))
  await advance(30_000)
  expect(shownIds()).toBe("D")
  click("Show more events")
  expect(shownIds()).toBe("ABCD")
  screen.getByRole("button", { name: "Show fewer events", expanded: true })
  rerender(<Calendar meetings={WEEK.slice(0, 3)} />)
  expect(screen.queryByRole("button", { name: /events$/ })).toBeNull()
})

test("a call that runs past midnight stays above the new day's meetings until its end", async () => {
  const holiday = { ...meetingAt("H", "04T00:00"), endTime: new Date("2026-03-06T00:00").toISOString(), isAllDay: true }
  const { advance } = await startAt("05T00:10", { meetings: [holiday, meetingAt("L", "04T23:45"), ...WEEK] })
  expect(rowTexts()[0]).toBe("LNow – 12:15 AMJoin")
  expect(shownIds()).toBe("LD")
  click("Show more events")
  expect(rowTexts()[0]).toMatch(/^HAll day/)
  click("Show fewer events")
  await advance(330_000)
  expect(shownIds()).toBe("D")
})

test("a week off doesn't hide the next day with meetings", async () => {
  const holiday = { ...meetingAt("H", "02T00:00"), endTime: new Date("2026-03-09T00:00").toISOString(), isAllDay: true }
  const { rerender } = await startAt("03T12:00", { meetings: [holiday, ...WEEK] })
  expect(shownIds()).toBe("ABC")
  rerender(<Calendar meetings={[holiday]} />)
  expect(shownIds()).toBe("H")
})

test("a meeting that becomes captured is live, opens its thread, and hands its tune's focus to the capture control", async () => {
  const onActivateCapturedMeeting = vi.fn<(meeting: CalendarMeeting) => void>()
  const props: Partial<OnYourCalendarProps> = {
    onActivateCapturedMeeting,
    renderTune: ({ id }, { isFirstUpcoming }) => <button>{isFirstUpcoming ? `first ${id}` : "tune"}</button>,
  }
  const { rerender } = await startAt("04T08:59", props)
  screen.getByRole("button", { name: "first A" }).focus()
  rerender(<Calendar {...props} renderCaptureIndicator={({ id }) => id === "A" && <button>Pause</button>} />)
  expect(rowTexts().slice(0, 2)).toEqual(["ALivePause", "B9:12 AM – 9:42 AMPrepfirst B"])
  expect(document.querySelector("[data-next-meeting]")).toBeNull()
  await until(() => document.activeElement?.textContent === "Pause")
  click("Open call thread for A")
  expect(onActivateCapturedMeeting.mock.calls).toEqual([[WEEK[0]]])
})

test("the focus stays in a row while its bot is removed, and ends on its button", async () => {
  const showing = (indicator: ReactNode) => ({
    renderCaptureIndicator: ({ id }: CalendarMeeting) => id === "A" && indicator,
  })
  const { rerender } = await startAt("04T09:05", showing(<button>Remove</button>))
  screen.getByRole("button", { name: "Remove" }).focus()
  rerender(<Calendar {...showing(<output>Removing…</output>)} />)
  await until(() => document.activeElement?.textContent === "Removing…")
  rerender(<Calendar />)
  await until(() => document.activeElement instanceof HTMLButtonElement)
  expect(document.activeElement).toBe(screen.getByRole("button", { name: "Join A" }))
})

test("a row renderer can leave out meetings and whole days, and its control doesn't activate its row", async () => {
  const onActivate = vi.fn<() => void>()
  const row = { title: "B", timeLabel: "", live: false, revealControl: false, activateLabel: "Open B", onActivate }
  const renderRow = ({ id }: CalendarMeeting) =>
    id === "B" ? <MeetingRow {...row} control={<button>Mode</button>} /> : null
  const { container, rerender } = await startAt("04T08:00", { renderRow })
  click("Show more events")
  expect([shownIds(), container.querySelectorAll("time").length]).toEqual(["B", 1])
  click("Mode")
  click("Open B")
  expect(onActivate).toHaveBeenCalledTimes(1)
  rerender(<Calendar renderRow={() => null} />)
  screen.getByText("No meetings on your calendar.")
})

test("the list scrolls once to the named meeting, as soon as that is listed", async () => {
  const { container, rerender } = await startAt("04T08:00", { scrollToMeetingId: "D" })
  const region = container.querySelector<HTMLElement>("#on-your-calendar-events")!
  const scrollBy = vi.spyOn(region, "scrollBy")
  region.getBoundingClientRect = () => new DOMRect(0, 40, 100, 260)
  click("Show more events")
  rerender(<Calendar scrollToMeetingId="A" />)
  expect(scrollBy.mock.calls).toEqual([[{ top: -40 }]])
})

const FromBackend = () => <Calendar {...useCalendarFeed()} />

test.each(["/api/v1/calendar/meetings", "/api/v1/google/oauth/status"])(
  "a failed read of %s is shown as that, and can be repeated by keyboard without losing the focus",
  async (path) => {
    const backend = await connectToLocalBackend()
    backend.controls.addFault({ path, refuse: { status: 500 } })
    const { container } = await renderApp(<FromBackend />, { backend })
    await until(() => !container.querySelector("[aria-busy]"))
    expect(container.querySelector("section")?.textContent).toBe(
      "On your calendarCouldn't load your calendar.Try again",
    )
    screen.getByRole("button", { name: "Try again" }).focus()
    click("Try again")
    await until(() => rows().some((row) => row.contains(document.activeElement)))
  },
)

test("a user without a calendar is asked to connect one, and may do so in another window", async () => {
  const { container, world } = await renderApp(<FromBackend />, { userId: SUNNIVA.id })
  await until(() => !container.querySelector("[aria-busy]"))
  expect(container.textContent).toContain("Connect your calendar to see upcoming meetings.")
  world.calendar.providers.set(SUNNIVA.id, "google-calendar")
  fireEvent.focus(window)
  await until(() => container.textContent.includes("No meetings on your calendar."))
})
