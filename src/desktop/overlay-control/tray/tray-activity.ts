import type { CaptureSession } from "#contract/capture/capture-session.ts"
import type { TrayInProgressFeedEntry } from "#contract/overlay/tray.ts"
import type { TrayLiveRow } from "./tray-context.ts"
import type { TrayRecordingState } from "./tray-recording-state.ts"
import { deriveUnrecordedLiveRows } from "./unrecorded-live-rows.ts"

/** The recordings at one moment that the user can stop here, and the meetings in progress that aren't recorded. */
export interface TrayActivity {
  readonly entries: ReadonlyArray<TrayInProgressFeedEntry>
  readonly liveRows: ReadonlyArray<TrayLiveRow>
  readonly unclaimedIds: ReadonlySet<string>
}

const localKey = ({ id }: CaptureSession): string => `local:${id}`

const localEntry = (capture: CaptureSession): TrayInProgressFeedEntry => ({
  key: localKey(capture),
  kind: "desktop_capture",
  displayTitle: capture.meetingContext?.title ?? null,
  startedAt: capture.startedAt.toISOString(),
  matchedCalendarEventId: capture.meetingContext?.calendarEventId ?? null,
  scheduledStart: null,
  scheduledEnd: null,
  stopTarget: { kind: "desktop_capture" },
})

/**
 * Adds the capture on this computer if the web app hasn't reported it, so that it can always be seen and stopped. The web
 * app also reports a capture on another computer, whose meeting isn't offered again.
 */
export const deriveTrayActivity = (
  state: Pick<TrayRecordingState, "calendarMeetings" | "entries" | "overEventIds">,
  session: CaptureSession | null,
  nowMs: number,
): TrayActivity => {
  const capture = session?.state === "stopped" ? null : session
  const reported = state.entries()
  const isReported = reported.some(({ kind }) => kind === "desktop_capture")
  const recorded = capture && !isReported ? [...reported, localEntry(capture)] : reported

  const link = capture?.meetingContext?.meetingLink
  const entryLinks = new Map(capture && link ? [[localKey(capture), link]] : [])
  const over = new Set(state.overEventIds())
  const meetings = state.calendarMeetings().filter(({ id }) => !over.has(id))
  const live = deriveUnrecordedLiveRows({ meetings, entries: recorded, entryLinks, nowMs })
  const entries = capture ? recorded : recorded.filter(({ kind }) => kind === "bot")
  return { entries, liveRows: live.rows, unclaimedIds: live.unclaimedIds }
}
