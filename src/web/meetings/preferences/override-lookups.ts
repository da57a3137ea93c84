import { DESKTOP_CALENDAR_MATCH_GRACE_MS } from "#contract/meetings/detected-meeting.ts"
import { occurrenceStartFromEventId, SERIES_OCCURRENCE_LOOKBACK_MS } from "#contract/meetings/occurrence-date.ts"
import {
  indexMeetingOverrides,
  overrideFromWire,
  type OverrideRow,
  resolveMeetingOverride,
} from "#contract/capture/recording-mode.ts"
import type { MeetingInfo } from "../actions/meeting-info.ts"

/** An occurrence whose end and date are both unknown counts as upcoming. */
const isStillRelevant = (calendarEventId: string, at: Date, end: Date | undefined): boolean => {
  if (end) return end.getTime() + DESKTOP_CALENDAR_MATCH_GRACE_MS >= at.getTime()
  const start = occurrenceStartFromEventId(calendarEventId)
  return start === null || start.getTime() >= at.getTime() - SERIES_OCCURRENCE_LOOKBACK_MS
}

/** When each of these meetings ends, by its id. */
export const occurrenceEndsOf = (
  meetings: ReadonlyArray<Pick<MeetingInfo, "endTime" | "id">>,
): ReadonlyMap<string, Date> => new Map(meetings.map(({ endTime, id }) => [id, new Date(endTime)]))

export const makeOverrideLookups = (rows: ReadonlyArray<OverrideRow>) => {
  const overrides = rows.map(overrideFromWire)
  const index = indexMeetingOverrides(overrides)
  return {
    /** By a calendar event's id or a series' id. */
    getOverride: (id: string) => resolveMeetingOverride(index, { id, seriesId: null }),

    getMeetingOverride: (meeting: Pick<MeetingInfo, "id" | "seriesId">) => resolveMeetingOverride(index, meeting),

    /** Overrides of other upcoming occurrences, which an override for the whole series would replace. */
    getSiblingOccurrenceOverrides: (
      seriesId: string,
      excludedEventId: string,
      at: Date,
      meetingEnds: ReadonlyMap<string, Date>,
    ) =>
      overrides
        .filter((override) => override.scope === "occurrence")
        .filter((override) => override.seriesId === seriesId && override.calendarEventId !== excludedEventId)
        .filter(({ calendarEventId }) => isStillRelevant(calendarEventId, at, meetingEnds.get(calendarEventId)))
        .map(({ calendarEventId, mode }) => ({ calendarEventId, mode })),
  }
}
