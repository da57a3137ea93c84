import type { TrayInProgressFeedEntry } from "#contract/overlay/tray.ts"
import type { CalendarMeeting } from "../shell/backend/api-answers.ts"

export const SECOND = 1000
export const MINUTE = 60_000
export const HOUR = 60 * MINUTE

export const ROOM = "https://zoom.us/j/81234567890"
export const OTHER_ROOM = "https://meet.google.com/abc-defg-hij"

export const iso = (ms: number): string => new Date(ms).toISOString()

/** Half an hour in `ROOM`. */
export const meetingAt = (id: string, start: number, more: Partial<CalendarMeeting> = {}): CalendarMeeting => ({
  id,
  title: `Meeting ${id}`,
  startTime: iso(start),
  endTime: iso(start + 30 * MINUTE),
  meetingLink: ROOM,
  ...more,
})

type Shown = Partial<Omit<TrayInProgressFeedEntry, "kind" | "stopTarget">>

const shown = (key: string, more: Shown) => ({
  key,
  displayTitle: key,
  startedAt: iso(0),
  matchedCalendarEventId: null,
  scheduledStart: null,
  scheduledEnd: null,
  ...more,
})

export const botEntry = (key: string, more: Shown = {}): TrayInProgressFeedEntry => ({
  ...shown(key, more),
  kind: "bot",
  stopTarget: { kind: "bot", sessionId: `session-${key}` },
})

export const captureEntry = (key: string, more: Shown = {}): TrayInProgressFeedEntry => ({
  ...shown(key, more),
  kind: "desktop_capture",
  stopTarget: { kind: "desktop_capture" },
})

/** Runs a test in another local time zone. */
export const inTimeZone = async (zone: string, test: () => unknown): Promise<void> => {
  const before = process.env["TZ"]
  process.env["TZ"] = zone
  try {
    await test()
  } finally {
    if (before === undefined) delete process.env["TZ"]
    else process.env["TZ"] = before
  }
}
