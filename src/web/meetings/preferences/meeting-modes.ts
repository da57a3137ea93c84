import type { PerMeetingMode } from "#contract/capture/recording-mode.ts"
import type { AutoJoinMode } from "#web/api/calls/auto-join.ts"

export type ModePlatform = "desktop" | "web"

/** The order in menus. */
export const MEETING_MODE_ORDER: ReadonlyArray<PerMeetingMode> = ["notetaker", "call_participant", "do_not_record"]

export const MEETING_MODE_LABELS: Readonly<Record<PerMeetingMode, string>> = {
  notetaker: "Notetaker",
  call_participant: "Call participant",
  do_not_record: "Don't record",
}

export const DESKTOP_ONLY_SUFFIX = " (desktop only)"

/** The notetaker records on the user's own computer, which a browser can't. */
export const isModeAvailableOn = (mode: PerMeetingMode, platform: ModePlatform): boolean =>
  platform === "desktop" || mode !== "notetaker"

export const meetingModeLabel = (mode: PerMeetingMode, platform: ModePlatform): string =>
  MEETING_MODE_LABELS[mode] + (isModeAvailableOn(mode, platform) ? "" : DESKTOP_ONLY_SUFFIX)

/** For somebody who records with the bot alone. */
export const AUTO_JOIN_DEFAULT_MODE: Readonly<Record<AutoJoinMode, PerMeetingMode>> = {
  off: "do_not_record",
  all_meetings: "call_participant",
  external_only: "call_participant",
}

export const displayedMeetingMode = (
  occurrenceOverride: PerMeetingMode | null,
  seriesOverride: PerMeetingMode | null,
  defaultMode: PerMeetingMode | null,
): PerMeetingMode => occurrenceOverride ?? seriesOverride ?? defaultMode ?? "notetaker"
