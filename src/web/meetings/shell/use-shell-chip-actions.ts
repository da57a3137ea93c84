import { isDesktopApp } from "#web/base/client-identity.ts"
import { useCalendarConnectionStatus } from "#web/connectors/calendar/use-calendar-connection-status.ts"
import { useDesktopBridge } from "#web/desktop/bridge/bridge-hooks.ts"
import { useDesktopSettings } from "#web/desktop/settings/use-desktop-settings.ts"
import { useSettingsModalActions } from "#web/settings/settings-modal-state.ts"
import { joinCall } from "../bots/join-call.ts"
import { useCallBotActions } from "../bots/use-call-bot-actions.ts"
import { useUpcomingMeetings } from "../calendar/use-upcoming-meetings.ts"
import { type ChatChipActions, useChatChipActions } from "../link-chip/use-chat-chip-actions.ts"
import { useActiveMeeting } from "../live/use-active-meeting.ts"
import { usePerMeetingOverrides } from "../preferences/use-per-meeting-overrides.ts"
import type { ShellMeetingsValue } from "./use-shell-meetings.ts"

/** The link chips' actions. They read the recording choices in a browser too, where "Don't record" also holds. */
export const useShellChipActions = (shell: ShellMeetingsValue): ChatChipActions => {
  const settings = useDesktopSettings()
  const { getMeetingOverride, overridesReady, overridesUnavailable, setOverride } = usePerMeetingOverrides()
  const calendar = useCalendarConnectionStatus()
  const feed = useUpcomingMeetings(calendar.isConnected)
  const { openSettings } = useSettingsModalActions()
  return useChatChipActions({
    onDesktop: isDesktopApp(),
    desktopSettings: settings.settings,
    settingsLoading: settings.isLoading,
    settingsUnavailable: settings.unavailable,
    getMeetingOverride,
    overridesReady,
    overridesUnavailable,
    setOverride,
    meetings: feed.meetings,
    meetingsLoading: feed.isLoading,
    meetingsError: feed.hasError,
    calendarLoading: calendar.isInitialLoading,
    calendarUnavailable: calendar.statusUnavailable,
    activeMeeting: useActiveMeeting().activeMeeting,
    joinCall,
    upsertSession: useCallBotActions().upsertSession,
    navigate: shell.navigate,
    startMeeting: shell.startMeeting,
    onAlreadyRecording: shell.handleAlreadyRecording,
    startTranscribing: shell.startTranscribing,
    bridge: useDesktopBridge(),
    openDesktopApp: (deepLink) => window.location.assign(deepLink),
    openMeetingSettings: () => openSettings("meetings"),
  })
}
