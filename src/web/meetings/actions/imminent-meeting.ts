import { type PerMeetingMode, type RecordingMode, resolveEffectiveMode } from "#contract/capture/recording-mode.ts"
import type { AutoJoinMode } from "#web/api/calls/auto-join.ts"
import type { PastCall } from "../live/use-past-calls.ts"
import type { MeetingInfo } from "./meeting-info.ts"

export const NOTETAKER_TOOLTIP = "Orvo takes notes silently — no bot joins the call."

/** What decides how a meeting is recorded. A browser has no settings of a desktop. */
export interface RecordingChoices {
  readonly desktopSettings: { readonly recordingMode: RecordingMode | null } | null
  readonly getMeetingOverride: (meeting: Pick<MeetingInfo, "id" | "seriesId">) => PerMeetingMode | null
  readonly overridesReady: boolean
}

export interface ImminentFacts extends RecordingChoices {
  readonly onDesktop: boolean
  readonly pastCallOf: (meeting: MeetingInfo) => PastCall | null
  /** Null while it isn't known. */
  readonly autoJoinMode: AutoJoinMode | null
}

export type ImminentAction = "join" | "notetaker" | "open" | "over"

/** What the main button of a meeting that is about to begin does. It records nothing while the settings are unknown. */
export const imminentActionOf = (meeting: MeetingInfo, facts: ImminentFacts): ImminentAction => {
  const pastCall = facts.pastCallOf(meeting)
  if (pastCall === "over") return "over"
  // An event without a call, such as lunch.
  if (!meeting.meetingLink || !facts.overridesReady) return "open"
  const override = facts.getMeetingOverride(meeting)
  if (!facts.onDesktop) {
    // The bot joins without a click where auto-join or the meeting's own setting wants it.
    const needsClick = facts.autoJoinMode === "off" && override === null
    return needsClick && pastCall === null ? "join" : "open"
  }
  if (facts.desktopSettings === null) return "open"
  const mode = resolveEffectiveMode(facts.desktopSettings.recordingMode, override)
  if (mode === "call_participant") return "join"
  return mode === "notetaker" ? "notetaker" : "open"
}

export interface ImminentCta {
  readonly label: "Join" | "Open"
  readonly tooltip?: string
  /** Its call has ended, so the meeting is no longer the one to be in now. */
  readonly isOver?: boolean
}

export const IMMINENT_CTAS: Readonly<Record<ImminentAction, ImminentCta>> = {
  join: { label: "Join" },
  notetaker: { label: "Open", tooltip: NOTETAKER_TOOLTIP },
  open: { label: "Open" },
  over: { label: "Open", isOver: true },
}
