/*
 * Connects the settings dialog, whose code is loaded on demand, to the shared modal state.
 */
import { useSettingsModal } from "#web/settings/settings-modal-state.ts"
import { dialogOnDemand } from "#web/base/code-on-demand.tsx"

const AppSettingsDialog = dialogOnDemand(async () => (await import("./app-settings-dialog.tsx")).AppSettingsDialog)

/** The window's one settings dialog. */
export const SettingsHost = () => {
  const { state, closeSettings } = useSettingsModal()
  // Whatever change the dialog reports is taken as closing; it opens only through the state.
  return (
    <AppSettingsDialog
      open={state.open}
      onOpenChange={closeSettings}
      initialSection={state.section}
      detailRequest={state.detail}
    />
  )
}
