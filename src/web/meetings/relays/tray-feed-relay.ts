import { useEffect } from "react"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import {
  TRAY_FEED_MAX_ENTRIES,
  TRAY_FEED_MAX_TEXT_LENGTH,
  type TrayInProgressFeedEntry,
} from "#contract/overlay/tray.ts"
import { tellDesktop, useDesktopBridge, useTellOnChange } from "#web/desktop/bridge/bridge-hooks.ts"
import type { MeetingInfo } from "../actions/meeting-info.ts"
import type { InProgressMeetingRow } from "../live/in-progress-rows.ts"
import { useCallsInProgress } from "./use-calls-in-progress.ts"
import { useOverMeetings } from "./use-over-meetings.ts"

/** One text that is too long would make the main process ignore the whole feed. */
const bounded = (text: string): string => text.slice(0, TRAY_FEED_MAX_TEXT_LENGTH)

export const toTrayFeedEntry = (row: InProgressMeetingRow, meeting?: MeetingInfo): TrayInProgressFeedEntry => {
  const title = meeting?.title ?? row.title
  const entry = {
    key: bounded(row.key),
    displayTitle: title === null ? null : bounded(title),
    startedAt: row.startedAt,
    matchedCalendarEventId: meeting ? bounded(meeting.id) : null,
    scheduledStart: meeting?.startTime ?? null,
    scheduledEnd: meeting?.endTime ?? null,
  }
  return row.leaveTarget.kind === "bot"
    ? { ...entry, kind: "bot", stopTarget: { kind: "bot", sessionId: row.leaveTarget.sessionId } }
    : { ...entry, kind: "desktop_capture", stopTarget: { kind: "desktop_capture" } }
}

export const TrayFeedRelay = () => {
  const bridge = useDesktopBridge()
  const calls = useCallsInProgress()
  const entries = calls.map(({ row, meeting }) => toTrayFeedEntry(row, meeting))
  const overEventIds = useOverMeetings().slice(-TRAY_FEED_MAX_ENTRIES).map(bounded)
  useTellOnChange(bridge, IpcChannel.TrayInProgressFeed, { entries, overEventIds })
  useEffect(() => () => tellDesktop(bridge, IpcChannel.TrayInProgressFeed, { entries: [], overEventIds: [] }), [bridge])
  return null
}
