import type { AdHocBehavior, RecordingMode } from "#contract/capture/recording-mode.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { DesktopSettingsGroup } from "#web/api/desktop/desktop-settings-group.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { OnboardingGroup } from "#web/api/onboarding/onboarding-group.ts"
import { useDesktopSettings } from "#web/desktop/settings/use-desktop-settings.ts"

const ACK_ERROR = new Error("Failed to record acknowledgement")
const COMPLETION_ERROR = new Error("Failed to complete onboarding")

const sendAck = () => ApiClient.mutation(DesktopSettingsGroup, "recordOnboardingAck")({})
const sendCompletion = () => ApiClient.mutation(OnboardingGroup, "completeOnboarding")({})

/** The desktop settings that onboarding writes, and the two requests that record its completion. */
export const useOnboardingSettings = () => {
  const { isLoading, refresh, settings, updateSettings, ...saves } = useDesktopSettings()
  const acknowledgement = useWrite(sendAck, { reread: refresh })
  const completion = useWrite(sendCompletion, { reread: refresh })

  const ownError = (completion.error && COMPLETION_ERROR) ?? (acknowledgement.error && ACK_ERROR)
  return {
    recordingMode: settings?.recordingMode ?? null,
    migrationCompletedAt: settings?.migrationCompletedAt ?? null,
    onboardingAckAt: settings?.onboardingAckAt ?? null,
    isLoading,
    isSaving: saves.isSaving || acknowledgement.isPending || completion.isPending,
    saveError: saves.saveError ?? ownError,
    updateSettings,
    selectMode: (recordingMode: RecordingMode) => updateSettings({ recordingMode }),
    setChatInjection: (chatInjectionEnabled: boolean) => updateSettings({ chatInjectionEnabled }),
    setLaunchAtLogin: (launchAtLogin: boolean) => updateSettings({ launchAtLogin }),
    setAdHocBehavior: (adHocBehavior: AdHocBehavior) => updateSettings({ adHocBehavior }),
    recordOnboardingAck: async () => (await acknowledgement.run()).ok,
    completeOnboarding: async () => {
      const result = await completion.run()
      return result.ok && result.value
    },
  }
}
