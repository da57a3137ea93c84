import { useRouter } from "@tanstack/react-router"
import { useEffect } from "react"
import { isSettingsPath } from "#web/api/account/settings-path.ts"
import { useSettingsModal } from "#web/settings/settings-modal-state.ts"

/**
 * Back closes the settings dialog and leaves the page under it as it is. Forward would change that page, so it closes the
 * dialog too. Other navigations leave it open: an OAuth flow that needs an admin's approval opens it on the callback page,
 * just before that page leads on.
 */
export const useCloseOnBack = (): void => {
  const { history } = useRouter()
  const { closeSettings, state } = useSettingsModal()
  useEffect(
    () =>
      history.subscribe(({ action: { type }, location }) => {
        if (type !== "PUSH" && type !== "REPLACE" && !isSettingsPath(location.pathname)) closeSettings()
      }),
    [history, closeSettings],
  )
  useEffect(() => {
    if (!state.open) return
    // A blocked navigation is announced too, which closes the dialog.
    return history.block({
      blockerFn: ({ action, currentLocation }) => action === "BACK" && !isSettingsPath(currentLocation.pathname),
      enableBeforeUnload: false,
    })
  }, [history, state.open])
}
