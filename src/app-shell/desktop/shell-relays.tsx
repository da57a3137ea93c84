import { SettingsInvalidatedPayload } from "#contract/shell/desktop-preferences.ts"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { invalidateKeys } from "#web/api/client/reactivity.ts"
import { useBridgePush, useDesktopBridge } from "#web/desktop/bridge/bridge-hooks.ts"
import { CallCardStartRelay } from "#web/meetings/relays/call-card-start-relay.ts"
import { TrayStartCommandRelay } from "#web/meetings/relays/tray-start-command-relay.ts"
import { TrayStopCommandRelay } from "#web/meetings/relays/tray-stop-command-relay.ts"
import { MEETING_CALL_PREFERENCES_KEYS, useDesktopSettings } from "#web/desktop/settings/use-desktop-settings.ts"
import { startFromCallCard } from "#web/meetings/actions/start-modes.ts"
import { useShellMeetingsContext } from "#web/meetings/shell/shell-meetings.tsx"

/** Reads the settings again when the main process reports a change, such as a recording mode chosen in the tray. */
const useSettingsInvalidation = (): void => {
  const { refresh } = useDesktopSettings()
  useBridgePush(useDesktopBridge(), IpcChannel.SettingsInvalidated, SettingsInvalidatedPayload, () => {
    refresh()
    invalidateKeys(MEETING_CALL_PREFERENCES_KEYS)
  })
}

const MeetingRelays = () => {
  const meetings = useShellMeetingsContext()
  if (!meetings) return null
  const { choices, handleJoinMeeting, onLeaveMeeting, startMeeting, startTranscribing } = meetings
  return (
    <>
      <TrayStopCommandRelay onLeaveMeeting={onLeaveMeeting} />
      <TrayStartCommandRelay {...choices} startTranscribing={startTranscribing} onJoinMeeting={handleJoinMeeting} />
      <CallCardStartRelay onStart={startFromCallCard(startMeeting)} />
    </>
  )
}

/** Carries out what the user asks for in the tray and on the call cards. */
export const ShellRelays = () => {
  useSettingsInvalidation()
  return <MeetingRelays />
}
