import type { AdHocBehavior, RecordingMode } from "#contract/capture/recording-mode.ts"
import type { DesktopSettingsUpdates } from "#contract/shell/desktop-settings.ts"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { useOsPermissions } from "#web/desktop/permissions/use-os-permissions.ts"
import { loginItemQuery, setLoginItem, showLoginItem } from "#web/desktop/settings/login-item.ts"
import { notifySettingsChanged, useDesktopSettings } from "#web/desktop/settings/use-desktop-settings.ts"
import { useAutoJoinPreference } from "../preferences/use-auto-join-preference.ts"

const MIGRATED_TEXT =
  "We turned off auto-join and canceled pending bots since you switched to Notetaker. You can re-enable in Settings → Meetings."

/** The desktop settings with one change for each control. Each change shows one toast. */
export const useDesktopMeetingSettings = () => {
  const stored = useDesktopSettings()
  const { applyMigration, settings, updateSettings } = stored
  const { isEnabled: isAutoJoinOn } = useAutoJoinPreference()
  const { showToast } = useGlobalToast()
  // Newer versions of macOS ignore the protection of the overlay windows when the whole screen is shared.
  const isMac = useOsPermissions().platform === "darwin"

  /** The account keeps the last choice, but each computer has its own login item. */
  const saveLaunchAtLogin = async (launchAtLogin: boolean): Promise<void> => {
    if (!(await updateSettings({ launchAtLogin }))) throw new Error("The setting couldn't be saved")
    try {
      await setLoginItem(launchAtLogin)
    } catch (refusal) {
      await updateSettings({ launchAtLogin: settings?.launchAtLogin ?? !launchAtLogin })
      throw refusal
    }
  }
  const loginItem = useQuery(loginItemQuery).data
  const loginItemChange = useWrite(saveLaunchAtLogin, { optimistic: showLoginItem })

  const report = (isSaved: boolean, saved: string, failed = "Failed to update setting"): void =>
    showToast(isSaved ? { variant: "success", title: saved } : { variant: "error", title: failed })

  /** For the settings that the main process acts on at once. It is told after a failure too, which may be a lost answer. */
  const saveAndNotify = async (updates: DesktopSettingsUpdates): Promise<boolean> => {
    const isSaved = await updateSettings(updates)
    notifySettingsChanged()
    return isSaved
  }

  const change = async (updates: DesktopSettingsUpdates, saved: string) => report(await saveAndNotify(updates), saved)

  /** The first such switch also calls off the booked bots, which would record the same calls again. */
  const switchToNotetaker = async (): Promise<void> => {
    const needsMigration = isAutoJoinOn && !settings?.migrationCompletedAt
    const isSaved = await saveAndNotify({ recordingMode: "notetaker" })
    if (!isSaved || !needsMigration) return report(isSaved, "Default set to Notetaker")
    report(await applyMigration(), MIGRATED_TEXT, "Switched to Notetaker, but auto-join cleanup failed")
  }

  return {
    settings,
    isMac,
    launchesAtLogin: loginItem?.enabled ?? settings?.launchAtLogin ?? false,
    unavailable: stored.unavailable,
    refresh: stored.refresh,
    saveError: stored.saveError,
    isSaving: stored.isSaving || loginItemChange.isPending,

    setRecordingMode: (recordingMode: RecordingMode) =>
      recordingMode === "notetaker"
        ? switchToNotetaker()
        : change({ recordingMode }, "Default set to Call participant"),

    setAdHocBehavior: (adHocBehavior: AdHocBehavior) => change({ adHocBehavior }, "Ad-hoc call behavior updated"),

    setChatNotification: async (isOn: boolean) => {
      if (!isOn) getAnalytics().trackEvent("desktop.consent.chat.disabled")
      const isSaved = await updateSettings({ chatInjectionEnabled: isOn })
      report(isSaved, isOn ? "Automated chat notification enabled" : "Automated chat notification disabled")
    },

    setShownInScreenShares: (isOn: boolean) => {
      const hidden = isMac
        ? "Orvo's pop-ups are hidden when you share a window"
        : "Orvo's pop-ups are hidden from screen shares"
      return change(
        { whisperScreenCaptureEnabled: isOn },
        isOn ? "Orvo's pop-ups will appear in screen shares" : hidden,
      )
    },

    setPillAlwaysVisible: (isOn: boolean) =>
      change(
        { pillAlwaysVisibleEnabled: isOn },
        isOn ? "The floating pill stays visible during calls" : "The floating pill hides when Orvo is in front",
      ),

    setLaunchAtLogin: async (isOn: boolean) =>
      report((await loginItemChange.run(isOn)).ok, isOn ? "Launch at login enabled" : "Launch at login disabled"),
  }
}

type MeetingSettings = ReturnType<typeof useDesktopMeetingSettings>

export type LoadedMeetingSettings = MeetingSettings & { readonly settings: NonNullable<MeetingSettings["settings"]> }
