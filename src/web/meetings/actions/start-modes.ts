import type { MeetingCallPreference } from "#contract/meetings/call-preference.ts"
import type { MeetingIntentStartContext } from "#contract/capture/manual-start.ts"
import type { MeetingInfo } from "./meeting-info.ts"

/** This computer transcribes the call, the bot joins it, or only its thread is opened. */
export type StartMode = "local" | "bot" | "none"

export interface StartOptions {
  readonly surface: MeetingIntentStartContext["surface"]
  /** Takes the user to the meeting's thread. */
  readonly reveal: boolean
  readonly refreshCallPreferences?: (() => void) | undefined
}

export type StartMeeting = (meeting: MeetingInfo, mode: StartMode, options: StartOptions) => void

export const startModeFromPreference = (preference: MeetingCallPreference | null): StartMode => {
  if (preference?.effectiveMode === "call_participant") return preference.botAvailable ? "bot" : "local"
  return preference?.effectiveMode === "notetaker" ? "local" : "none"
}

export const startFromCallCard =
  (startMeeting: StartMeeting) =>
  (meeting: MeetingInfo, mode: StartMode): void =>
    startMeeting(meeting, mode, { surface: "call_card", reveal: true })

export const startFromCalendarRow =
  (
    startMeeting: StartMeeting,
    getPreference: (meeting: MeetingInfo) => MeetingCallPreference | null,
    refreshCallPreferences?: () => void,
  ) =>
  (meeting: MeetingInfo): void =>
    startMeeting(meeting, startModeFromPreference(getPreference(meeting)), {
      surface: "calendar_row",
      reveal: true,
      refreshCallPreferences,
    })
