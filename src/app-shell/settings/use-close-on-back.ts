import { useRouter } from "@tanstack/react-router"
import { useEffect } from "react"
import { isSettingsPath } from "#web/api/account/settings-path.ts"
import { useSettingsModalActions } from "#web/settings/settings-modal-state.ts"

/**
 * Back and Forward would change the page under the settings dialog, so they close it. Other navigations leave it open:
 * an OAuth flow that needs an admin's approval opens it on the callback page, just before that page leads on.
 */
export const useCloseOnBack = (): void => {
  const { history } = useRouter()
  const { closeSettings } = useSettingsModalActions()
  useEffect(
    () =>
      history.subscribe(({ action: { type }, location }) => {
        if (type !== "PUSH" && type !== "REPLACE" && !isSettingsPath(location.pathname)) closeSettings()
      }),
    [history, closeSettings],
  )
}
