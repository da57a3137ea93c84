import { useEffect, useRef } from "react"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { DESKTOP_EVENTS } from "#web/base/analytics/desktop-events.ts"
import { isDesktopApp } from "#web/base/client-identity.ts"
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

/** For the root of the page, which is mounted once for each load. */
export const useDesktopLaunchTelemetry = (): void => {
  const hasReported = useRef(false)
  useEffect(() => {
    if (hasReported.current || !isDesktopApp()) return
    hasReported.current = true
    if (!readLocalStorageItem(INSTALLED_KEY, (stored) => stored === "true")) reportInstall()
    getAnalytics().trackEvent(DESKTOP_EVENTS.MainWindowOpened)
    getAnalytics().flush()
  }, [])
}
