import { Order } from "effect"
import { linksMatch } from "#contract/meeting-link/meeting-key.ts"
import type { TrayInProgressFeedEntry } from "#contract/overlay/tray.ts"
import type { CalendarMeeting } from "../../shell/backend/api-answers.ts"
import { liveEndMs, startMs } from "../call-cards/meeting-times.ts"
import type { TrayLiveRow } from "./tray-context.ts"

const UNRECORDED_LIVE_ROW_CAP = 5

type LiveMeeting = CalendarMeeting & { readonly meetingLink: string }

interface Recordings {
  readonly entries: ReadonlyArray<Pick<TrayInProgressFeedEntry, "key" | "matchedCalendarEventId">>
  /** The meeting links of the recordings, where known, by entry key. */
  readonly entryLinks: ReadonlyMap<string, string>
}

const isLive = (meeting: CalendarMeeting, nowMs: number): meeting is LiveMeeting =>
  Boolean(meeting.meetingLink) && startMs(meeting) <= nowMs && nowMs < (liveEndMs(meeting) ?? nowMs)

/** The ids of the recorded meetings. A recording without an event id counts for the latest meeting on its link. */
const claimedIds = (live: ReadonlyArray<LiveMeeting>, { entries, entryLinks }: Recordings): ReadonlySet<string> => {
  const latestFirst = live.toSorted((one, other) => startMs(other) - startMs(one))
  const claimed = new Set<string>()
  for (const { key, matchedCalendarEventId } of entries) {
    const link = entryLinks.get(key) ?? null
    const id =
      matchedCalendarEventId ??
      latestFirst.find((meeting) => !claimed.has(meeting.id) && linksMatch(meeting.meetingLink, link))?.id
    if (id !== undefined) claimed.add(id)
  }
  return claimed
}

/**
 * The meetings in progress that aren't being recorded: the first few as rows, and the ids of all. Nobody is in the call
 * of an all-day event for the whole day, so it is never offered, though a recording may belong to it.
 */
export const deriveUnrecordedLiveRows = (
  input: Recordings & { readonly meetings: ReadonlyArray<CalendarMeeting>; readonly nowMs: number },
): { readonly rows: ReadonlyArray<TrayLiveRow>; readonly unclaimedIds: ReadonlySet<string> } => {
  const live = input.meetings.filter((meeting) => isLive(meeting, input.nowMs))
  const claimed = claimedIds(live, input)
  const recordedRooms = live.filter(({ id }) => claimed.has(id)).map(({ meetingLink }) => meetingLink)
  const unclaimed = live
    .filter(({ id, isAllDay }) => !isAllDay && !claimed.has(id))
    .filter(({ meetingLink }) => !recordedRooms.some((room) => linksMatch(room, meetingLink)))
    .toSorted((one, other) => startMs(one) - startMs(other) || Order.String(one.id, other.id))
  return {
    rows: unclaimed.slice(0, UNRECORDED_LIVE_ROW_CAP).map((meeting) => ({
      calendarEventId: meeting.id,
      seriesId: meeting.seriesId ?? null,
      title: meeting.title,
      meetingLink: meeting.meetingLink,
      scheduledStart: meeting.startTime,
      scheduledEnd: meeting.endTime,
    })),
    unclaimedIds: new Set(unclaimed.map(({ id }) => id)),
  }
}
