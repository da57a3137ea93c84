import { Icon } from "#design-system/icons/icon.tsx"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { useEmailDomainLabel } from "#web/account/use-email-domain-label.ts"
import type { AutoJoinMode } from "#web/api/calls/auto-join.ts"
import { useDesktopSettings } from "#web/desktop/settings/use-desktop-settings.ts"
import { useAutoJoinPreference } from "../preferences/use-auto-join-preference.ts"
import { AutoJoinGate } from "./auto-join-gate.tsx"
import { autoJoinChangeToast, autoJoinModeOptions, autoJoinScopeOf } from "./auto-join-texts.ts"
import { ChoiceSetting, SwitchSetting } from "./setting-controls.tsx"

export const MEETINGS_DESKTOP_MANAGED_NOTE_ID = "meetings-desktop-managed-note"

const AutoJoinControls = () => {
  const { isEnabled, isSaving, mode, setMode } = useAutoJoinPreference()
  const isDesktopManaged = Boolean(useDesktopSettings().settings?.recordingMode)
  const domain = useEmailDomainLabel()
  const { showToast } = useGlobalToast()
  const disabled = isSaving || isDesktopManaged

  const askFor = async (next: AutoJoinMode) =>
    showToast(
      (await setMode(next))
        ? { variant: "success", ...autoJoinChangeToast(next, domain) }
        : { variant: "error", title: "Failed to update auto-join preference" },
    )

  return (
    <>
      {isDesktopManaged && (
        <p id={MEETINGS_DESKTOP_MANAGED_NOTE_ID} className="flex gap-2 rounded bg-icon-plate px-3 py-2 type-helper">
          <Icon icon="ph:info" className="mt-0.5 text-info" />
          Call settings are managed in the Orvo desktop app.
        </p>
      )}
      <SwitchSetting
        className=""
        title="Auto-join meetings"
        description="Orvo automatically joins your meetings in listen-only mode and appears as a participant when the call is live."
        noteId={isDesktopManaged ? MEETINGS_DESKTOP_MANAGED_NOTE_ID : undefined}
        checked={isEnabled}
        disabled={disabled}
        onChange={(isOn) => askFor(isOn ? autoJoinScopeOf(mode) : "off")}
      />
      {isEnabled && (
        <ChoiceSetting
          label="Auto-join policy"
          isLabelHidden
          name="auto-join-policy"
          options={autoJoinModeOptions(domain)}
          value={autoJoinScopeOf(mode)}
          disabled={disabled}
          onChange={askFor}
        />
      )}
    </>
  )
}

/** The Meetings pane of a browser, where only the bot can record. */
export const MeetingsSection = () => (
  <section className="flex flex-col gap-4">
    <h2 className="mb-2 type-section">Meetings</h2>
    <AutoJoinGate>
      <AutoJoinControls />
    </AutoJoinGate>
  </section>
)
