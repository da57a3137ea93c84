import { isLocalCapturePlatform } from "#contract/meeting-link/platforms.ts"
import type { RecordingMode } from "#contract/capture/recording-mode.ts"
import type { TrayStartCommandPayload } from "#contract/overlay/tray.ts"
import type { RecordingChoices } from "../actions/imminent-meeting.ts"

export type TrayStartMode =
  | { readonly mode: RecordingMode; readonly overrulesDoNotRecord: boolean }
  | { readonly refusal: string }

/** The click on a meeting's row is the user's latest word, so it overrules a stored "do not record". */
export const trayStartMode = (
  { calendarEventId, seriesId, meetingLink }: TrayStartCommandPayload,
  { desktopSettings, overridesReady, getMeetingOverride }: RecordingChoices,
): TrayStartMode => {
  if (!desktopSettings || !overridesReady) return { refusal: "mode unresolvable (settings/overrides not loaded)" }
  const override = getMeetingOverride({ id: calendarEventId, seriesId })
  const overrulesDoNotRecord = override === "do_not_record"
  const mode = override === null || overrulesDoNotRecord ? desktopSettings.recordingMode : override
  if (mode === null) {
    const cause = overrulesDoNotRecord ? "do_not_record with no default" : "null account default"
    return { refusal: `mode unresolvable (${cause})` }
  }
  if (mode === "notetaker" && !isLocalCapturePlatform(meetingLink)) {
    return { refusal: "notetaker start refused: undetectable platform link" }
  }
  return { mode, overrulesDoNotRecord }
}
