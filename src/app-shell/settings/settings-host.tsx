import { useRouter } from "@tanstack/react-router"
import { useEffect } from "react"
import { isSettingsPath } from "#web/api/account/settings-path.ts"
import { dialogOnDemand } from "#web/base/code-on-demand.tsx"
import { useSettingsModal } from "#web/settings/settings-modal-state.ts"

const AppSettingsDialog = dialogOnDemand(async () => (await import("./app-settings-dialog.tsx")).AppSettingsDialog)

/** The window's one settings dialog. */
export const SettingsHost = () => {
  const { state, closeSettings } = useSettingsModal()
  const { history } = useRouter()

  // Back and Forward would change the page under the dialog. Other navigations leave it open: an OAuth flow that needs
  // an admin's approval opens it on the callback page, just before that page leads on.
  useEffect(
    () =>
      history.subscribe(({ action: { type }, location }) => {
        if (type !== "PUSH" && type !== "REPLACE" && !isSettingsPath(location.pathname)) closeSettings()
      }),
    [history, closeSettings],
  )

  return (
    <AppSettingsDialog
      open={state.open}
      onOpenChange={closeSettings}
      initialSection={state.section}
      detailRequest={state.detail}
    />
  )
}
