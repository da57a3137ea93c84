import { useRouter } from "@tanstack/react-router"
import { useEffect, useRef } from "react"
import { isSettingsPath } from "#web/api/account/settings-path.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { useSettingsModal } from "#web/settings/settings-modal-state.ts"
import type { SettingsSearch } from "../root/route-searches.ts"

/** Gives the settings dialog an address: arriving opens it, and closing it leaves. */
export const SettingsRouteBody = ({ tab, connector, request, closeTo }: SettingsSearch): null => {
  const { state, openSettings, openConnectorDetail } = useSettingsModal()
  const router = useRouter()

  useEffect(() => {
    if (connector) openConnectorDetail(connector)
    else openSettings(tab)
    // oxlint-disable-next-line react/exhaustive-effect-dependencies -- a new request opens the same place again
  }, [tab, connector, request, openSettings, openConnectorDetail])

  const wasOpen = useRef(false)
  useEffect(() => {
    const hasClosed = wasOpen.current && !state.open
    wasOpen.current = state.open
    // A pane that has led elsewhere closes the dialog too.
    if (!hasClosed || !isSettingsPath(router.history.location.pathname)) return
    if (closeTo === "home") logRejection(router.navigate({ to: "/home", replace: true }))
    else if (router.history.length > 1) router.history.back()
    else logRejection(router.navigate({ to: "/home" }))
  }, [state.open, closeTo, router])

  return null
}
