import { SettingsInvalidatedPayload } from "#contract/shell/desktop-preferences.ts"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { useCurrentUser } from "#web/account/current-user.ts"
import { invalidateKeys } from "#web/api/client/reactivity.ts"
import { useBridgePush, useDesktopBridge } from "#web/desktop/bridge/bridge-hooks.ts"
import { CallCardStartRelay } from "#web/meetings/relays/call-card-start-relay.ts"
import { TrayStartCommandRelay } from "#web/meetings/relays/tray-start-command-relay.ts"
import { TrayStopCommandRelay } from "#web/meetings/relays/tray-stop-command-relay.ts"
import { DesktopOnboardingGate } from "#web/onboarding/desktop/desktop-onboarding-gate.tsx"
import { useDesktopRecording } from "#web/desktop/recording/use-desktop-recording.ts"
import { useStartRefusalToasts } from "#web/desktop/recording/use-start-transcribing.tsx"
import { MEETING_CALL_PREFERENCES_KEYS, useDesktopSettings } from "#web/desktop/settings/use-desktop-settings.ts"
import type { RecordingChoices } from "#web/meetings/actions/imminent-meeting.ts"
import { startFromCallCard } from "#web/meetings/actions/start-modes.ts"
import { usePerMeetingOverrides } from "#web/meetings/preferences/use-per-meeting-overrides.ts"
import { useShellMeetings } from "#web/meetings/actions/use-shell-meetings.ts"

/** The tray changes the recording mode too, and says so. */
const useRecordingChoices = (): RecordingChoices => {
  const { settings, refresh: refreshSettings } = useDesktopSettings()
  const { getMeetingOverride, overridesReady } = usePerMeetingOverrides()
  useBridgePush(useDesktopBridge(), IpcChannel.SettingsInvalidated, SettingsInvalidatedPayload, () => {
    refreshSettings()
    invalidateKeys(MEETING_CALL_PREFERENCES_KEYS)
  })
  return { desktopSettings: settings, getMeetingOverride, overridesReady }
}

/** Lets call detection begin, and carries out what the user asks for in the tray and on the call cards. */
export const ShellRelays = () => {
  const user = useCurrentUser()
  const choices = useRecordingChoices()
  const recording = useDesktopRecording()
  useStartRefusalToasts(recording)
  const { startMeeting, handleJoinMeeting, onLeaveMeeting } = useShellMeetings(choices, recording)
  const callCardStartHandler = startFromCallCard(startMeeting)

  return (
    <DesktopOnboardingGate onboardingCompletedAt={user?.onboardingCompletedAt ?? null}>
      <TrayStopCommandRelay onLeaveMeeting={onLeaveMeeting} />
      <TrayStartCommandRelay
        {...choices}
        startTranscribing={recording.startTranscribing}
        onJoinMeeting={handleJoinMeeting}
      />
      <CallCardStartRelay onStart={callCardStartHandler} />
    </DesktopOnboardingGate>
  )
}
