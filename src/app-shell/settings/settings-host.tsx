import { useSettingsModal } from "#web/settings/settings-modal-state.ts"
import { SettingsModal } from "#web/settings/settings-modal.tsx"
import { PlainConnectorDetail, useSettingsSections } from "./settings-sections.tsx"

/** The window's one settings dialog. */
export const SettingsHost = () => {
  const { state, closeSettings } = useSettingsModal()
  return (
    <SettingsModal
      open={state.open}
      onOpenChange={closeSettings}
      initialSection={state.section}
      detailRequest={state.detail}
      sections={useSettingsSections()}
      defaultDetailContent={PlainConnectorDetail}
    />
  )
}
