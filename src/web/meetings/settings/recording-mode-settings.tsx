import type { AdHocBehavior, RecordingMode } from "#contract/capture/recording-mode.ts"
import { Link } from "#design-system/controls/link.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { useEmailDomainLabel } from "#web/account/use-email-domain-label.ts"
import type { AutoJoinMode } from "#web/api/calls/auto-join.ts"
import { CONSENT_GUIDANCE_URL } from "#web/base/legal-urls.ts"
import { notifySettingsChanged } from "#web/desktop/settings/use-desktop-settings.ts"
import { useAutoJoinPreference } from "../preferences/use-auto-join-preference.ts"
import { AutoJoinGate } from "./auto-join-gate.tsx"
import { autoJoinScopeOf, desktopAutoJoinScopeOptions } from "./auto-join-texts.ts"
import { ChoiceSetting, SETTING_CLASSES, type SettingOption, SwitchSetting } from "./setting-controls.tsx"
import type { LoadedMeetingSettings } from "./use-desktop-meeting-settings.ts"

export const RECORDING_MODE_OPTIONS: ReadonlyArray<SettingOption<RecordingMode>> = [
  {
    value: "notetaker",
    label: "Notetaker",
    description: (
      <>
        Orvo records from your computer without joining the call, so let everyone know you're transcribing.{" "}
        <Link external href={CONSENT_GUIDANCE_URL} className="whitespace-nowrap">
          How to ask for consent
        </Link>
      </>
    ),
  },
  {
    value: "call_participant",
    label: "Call participant",
    description: "A visible Orvo participant joins to record and transcribe.",
  },
]

export const AD_HOC_BEHAVIOR_OPTIONS: ReadonlyArray<SettingOption<AdHocBehavior>> = [
  { value: "ask_every_time", label: "Ask every time", description: "Confirm before recording impromptu calls." },
  {
    value: "always_on",
    label: "Always start automatically",
    description: "Start recording impromptu calls without prompting.",
  },
]

const SCOPE_TOASTS = {
  all_meetings: "Auto-join set to all meetings",
  external_only: "Auto-join set to external meetings only",
}

const AutoJoinControls = () => {
  const { isEnabled, isSaving, mode, setMode } = useAutoJoinPreference()
  const { showToast } = useGlobalToast()
  const scope = autoJoinScopeOf(mode)

  const save = async (next: AutoJoinMode, title: string) => {
    const isSaved = await setMode(next)
    notifySettingsChanged() // Also after a failure: a save whose answer was lost may have succeeded.
    showToast(isSaved ? { variant: "success", title } : { variant: "error", title: "Failed to update auto-join" })
  }

  return (
    <>
      <SwitchSetting
        className=""
        title="Auto-join meetings"
        description="The system joins your meetings as a visible participant to record and transcribe."
        checked={isEnabled}
        disabled={isSaving}
        onChange={(isOn) => (isOn ? save(scope, "Auto-join enabled") : save("off", "Auto-join disabled"))}
      />
      <ChoiceSetting
        label="Auto-join scope"
        options={desktopAutoJoinScopeOptions(useEmailDomainLabel())}
        value={scope}
        disabled={!isEnabled || isSaving}
        onChange={(chosen) => save(chosen, SCOPE_TOASTS[chosen])}
      />
    </>
  )
}

const CallParticipantSettings = () => (
  <section
    aria-label="Call Participant settings"
    className={cn(SETTING_CLASSES, "flex animate-fade-in flex-col gap-4 pb-6")}
  >
    <AutoJoinGate>
      <AutoJoinControls />
    </AutoJoinGate>
  </section>
)

const NotetakerSettings = ({ isSaving, setAdHocBehavior, setChatNotification, settings }: LoadedMeetingSettings) => (
  <section aria-label="Notetaker settings" className="animate-fade-in">
    <ChoiceSetting
      className={cn(SETTING_CLASSES, "pb-6")}
      label="Ad-hoc call behavior"
      description="How the agent behaves when it detects an impromptu call."
      options={AD_HOC_BEHAVIOR_OPTIONS}
      value={settings.adHocBehavior}
      disabled={isSaving}
      onChange={setAdHocBehavior}
    />
    <SwitchSetting
      isBeta
      title="Automated chat notification"
      description="Sends a recording notification message to the meeting chat. Zoom only — Google Meet and Teams support is coming."
      name="Automated chat notification (Beta)"
      checked={settings.chatInjectionEnabled}
      disabled={isSaving}
      onChange={setChatNotification}
    />
  </section>
)

/** The default recording mode, and the settings that only the chosen mode has. */
export const RecordingModeSettings = (props: LoadedMeetingSettings) => {
  const { recordingMode } = props.settings
  return (
    <>
      <ChoiceSetting
        className="pb-6"
        label="Default recording mode"
        description="Choose how Orvo joins your calls by default. You can override this per meeting."
        options={RECORDING_MODE_OPTIONS}
        value={recordingMode}
        disabled={props.isSaving}
        onChange={props.setRecordingMode}
      />
      {recordingMode === "call_participant" && <CallParticipantSettings />}
      {recordingMode === "notetaker" && <NotetakerSettings {...props} />}
    </>
  )
}
