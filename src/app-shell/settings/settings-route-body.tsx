import { useRouter } from "@tanstack/react-router"
import { useEffect, useRef } from "react"
import { isSettingsPath } from "#web/api/account/settings-path.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { useSettingsModal } from "#web/settings/settings-modal-state.ts"
import type { SettingsSearch } from "../root/route-searches.ts"

/** Gives the settings dialog a URL: opening the URL opens the dialog, and closing the dialog leaves the URL. */
export const SettingsRouteBody = ({ tab, connector, request, closeTo }: SettingsSearch) => {
  const { state, openSettings, openConnectorDetail } = useSettingsModal()
  const router = useRouter()

  useEffect(() => {
    if (connector) openConnectorDetail(connector)
    else openSettings(tab)
    // oxlint-disable-next-line react/exhaustive-effect-dependencies -- a new request opens the same section again
  }, [tab, connector, request, openSettings, openConnectorDetail])

  const wasOpen = useRef(false)
  useEffect(() => {
    const hasClosed = wasOpen.current && !state.open
    wasOpen.current = state.open
    // The dialog also closes when one of its panes has navigated to another page, which must stay.
    if (!hasClosed || !isSettingsPath(router.history.location.pathname)) return
    if (closeTo === "home") logRejection(router.navigate({ to: "/home", replace: true }))
    else if (router.history.length > 1) router.history.back()
    else logRejection(router.navigate({ to: "/home" }))
  }, [state.open, closeTo, router])

  return <h1 className="sr-only">Settings</h1>
}
