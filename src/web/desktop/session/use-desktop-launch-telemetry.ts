import { RegistryContext } from "@effect/atom-react"
import { use, useEffect } from "react"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { DESKTOP_EVENTS } from "#web/base/analytics/desktop-events.ts"
import { isDesktopApp } from "#web/base/client-identity.ts"
import { pageAtom } from "#web/base/page-atom.ts"
import { readLocalStorageItem } from "#web/base/storage/browser-storage.ts"

const INSTALLED_KEY = "orvo.desktop.installed"

const reportInstall = (): void => {
  getAnalytics().trackEvent(DESKTOP_EVENTS.AppInstalled)
  try {
    localStorage.setItem(INSTALLED_KEY, "true")
  } catch (error) {
    console.warn("desktop launch tracking: failed to persist install flag", { error })
  }
}

const hasReportedAtom = pageAtom(() => false)

/** Reports once for each load of the page. */
export const useDesktopLaunchTelemetry = (): void => {
  const registry = use(RegistryContext)
  useEffect(() => {
    if (registry.get(hasReportedAtom) || !isDesktopApp()) return
    registry.set(hasReportedAtom, true)
    if (!readLocalStorageItem(INSTALLED_KEY, (stored) => stored === "true")) reportInstall()
    getAnalytics().trackEvent(DESKTOP_EVENTS.MainWindowOpened)
    getAnalytics().flush()
  }, [registry])
}
