import { useEffect } from "react"
import { openDesktopSettingsSection } from "#web/base/desktop-bridge-client.ts"
import { CONNECTORS_SECTION } from "#web/settings/section-ids.ts"
import { useSettingsModal } from "#web/settings/settings-modal-state.ts"

/** The call panel has no room for a settings dialog: when one of its cards leads to a connector, the main window opens. */
export const PanelSettingsHost = (): null => {
  const { state, closeSettings } = useSettingsModal()
  const { detail, open, section } = state
  useEffect(() => {
    if (!open) return
    closeSettings()
    if (section === CONNECTORS_SECTION) {
      openDesktopSettingsSection({ section, ...(detail && { connector: detail.provider }) })
    }
  }, [closeSettings, detail, open, section])
  return null
}
