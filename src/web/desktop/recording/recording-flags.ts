import { FEATURE_FLAGS } from "#web/base/flags/feature-flags.ts"
import { useFeatureFlag, useFlagText } from "#web/base/flags/use-feature-flag.ts"

/** The remote kill switch for all recording. Without a flag service, recording is on. */
export const useDesktopRecordingEnabled = (): boolean => useFeatureFlag(FEATURE_FLAGS.DESKTOP_RECORDING_ENABLED, true)

export const useKillSwitchMessage = (): string | null => useFlagText(FEATURE_FLAGS.DESKTOP_KILL_SWITCH_MESSAGE, null)

export const useDesktopRecordingFlags = () => ({
  recordingEnabled: useDesktopRecordingEnabled(),
  killSwitchMessage: useKillSwitchMessage(),
})

export const useOnCallActionsEnabled = (): boolean => useFeatureFlag(FEATURE_FLAGS.ON_CALL_ACTIONS_ENABLED)

export const useRawMediaZoomSetupFlag = (): boolean => useFeatureFlag(FEATURE_FLAGS.ENABLE_RAW_MEDIA_ZOOM_SETUP)

export const useRawMediaTeamsMeetSetupFlag = (): boolean =>
  useFeatureFlag(FEATURE_FLAGS.ENABLE_RAW_MEDIA_TEAMS_MEET_SETUP)

export const useCaptureStartRecoveryFlag = (): boolean => useFeatureFlag(FEATURE_FLAGS.DESKTOP_CAPTURE_START_RECOVERY)
