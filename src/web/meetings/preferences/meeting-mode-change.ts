import type { OverrideScope, PerMeetingMode } from "#contract/capture/recording-mode.ts"
import type { ToastRequest } from "#design-system/toasts/use-global-toast.ts"
import type { PerMeetingOverrideInput } from "#web/api/desktop/per-meeting-override.ts"
import type { MeetingInfo } from "../actions/meeting-info.ts"
import { meetingTitleForToast } from "../calendar/meeting-title.ts"
import { displayedMeetingMode, MEETING_MODE_LABELS, type ModePlatform } from "./meeting-modes.ts"

/** What the user has picked in the mode menu. */
export interface ModeChoice {
  readonly scope: OverrideScope
  readonly selected: PerMeetingMode
  /** "Use my default": removes the overrides instead of adding one. */
  readonly resetToDefault: boolean
}

interface ChangeInput extends ModeChoice {
  readonly meetingId: string
  readonly seriesId: string | null
  readonly occurrenceOverride: PerMeetingMode | null
  readonly seriesOverride: PerMeetingMode | null
  readonly defaultMode: PerMeetingMode
  readonly hasSiblingOccurrenceOverrides: boolean
  readonly platform: ModePlatform
}

export type MeetingModeChange =
  | { readonly kind: "noop" }
  | { readonly kind: "clear"; readonly overrideKey: string; readonly scope: OverrideScope }
  | { readonly kind: "set"; readonly params: PerMeetingOverrideInput }

/** An override that equals the inherited mode is cleared instead of stored, so that the meeting follows later changes. */
export const meetingModeChange = (input: ChangeInput): MeetingModeChange => {
  const { defaultMode, meetingId, occurrenceOverride, selected: mode, seriesId, seriesOverride } = input
  const clearOccurrence = { kind: "clear", overrideKey: meetingId, scope: "occurrence" } as const
  const isUnchanged = mode === displayedMeetingMode(occurrenceOverride, seriesOverride, defaultMode)
  // In a browser the default follows auto-join, so an explicit choice of the same mode is stored to outlast a change.
  const isDefault = input.platform === "desktop" && mode === defaultMode

  if (seriesId !== null && input.scope === "series") {
    const clearSeries = { kind: "clear", overrideKey: seriesId, scope: "series" } as const
    if (input.resetToDefault) return clearSeries
    if (isUnchanged && occurrenceOverride === null && !input.hasSiblingOccurrenceOverrides) return { kind: "noop" }
    return isDefault ? clearSeries : { kind: "set", params: { scope: "series", seriesId, mode } }
  }
  if (input.resetToDefault) return clearOccurrence
  if (isUnchanged) return { kind: "noop" }
  const holdsAnyway = seriesOverride === null ? isDefault : mode === seriesOverride
  if (holdsAnyway) return clearOccurrence
  return { kind: "set", params: { scope: "occurrence", calendarEventId: meetingId, mode, seriesId } }
}

/** Names the overrides of single occurrences that an override for the whole series would replace. */
export const seriesSiblingNotice = (siblings: ReadonlyArray<{ readonly mode: PerMeetingMode }>): string => {
  const isOne = siblings.length === 1
  const unrecorded = siblings.filter(({ mode }) => mode === "do_not_record").length
  const others = isOne
    ? "1 other upcoming occurrence in this series has its own setting"
    : `${siblings.length} other upcoming occurrences in this series have their own setting`
  const including = unrecorded > 0 ? `, including ${unrecorded} set to ${MEETING_MODE_LABELS.do_not_record}` : ""
  return `${others}${including}. Saving for the series replaces ${isOne ? "it" : "them"}.`
}

export const MODE_UPDATE_FAILED_TOAST: ToastRequest = { variant: "error", title: "Failed to update meeting mode" }

interface Update {
  readonly meetingTitle: string
  readonly scope: OverrideScope
  readonly mode: PerMeetingMode
  readonly actionKind: "clear" | "set"
  /** The change also removed overrides of single occurrences. */
  readonly sweptSomething: boolean
}

export const seriesSweepSuffix = (actionKind: Update["actionKind"]): string =>
  ` Occurrence settings in this series were ${actionKind === "clear" ? "removed" : "replaced"}.`

export const modeUpdatedToast = ({ actionKind, meetingTitle, mode, scope, sweptSomething }: Update): ToastRequest => {
  const use = `${meetingTitleForToast(meetingTitle)} will use ${MEETING_MODE_LABELS[mode]}.`
  const sweep = sweptSomething ? seriesSweepSuffix(actionKind) : ""
  return {
    variant: "success",
    title: "Meeting mode updated",
    description: scope === "series" ? `All occurrences of ${use}${sweep}` : use,
  }
}

/** The calendar lists at least a week, so it shows every weekday of a daily meeting. */
export const seriesGroupLabel = (meeting: MeetingInfo, meetings: ReadonlyArray<MeetingInfo>): string => {
  const occurrences = [meeting, ...meetings.filter(({ seriesId }) => seriesId === meeting.seriesId)]
  const weekdayOf = ({ startTime }: MeetingInfo) => new Date(startTime).toLocaleDateString("en-US", { weekday: "long" })
  const [weekday, another] = new Set(occurrences.map(weekdayOf))
  return another ? "The whole series" : `Every ${weekday}`
}
