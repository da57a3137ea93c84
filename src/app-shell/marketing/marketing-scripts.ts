import { runtimeSetting } from "#web/base/runtime-configuration.ts"

declare global {
  interface Window {
    dataLayer?: Array<object>
  }
}

const TAG_MANAGER_ID = "marketing-gtm"
const HUBSPOT_ID = "hs-script-loader"

const addScript = (attributes: { readonly id: string; readonly src: string; readonly defer?: boolean }): void =>
  document.head.append(Object.assign(document.createElement("script"), { async: true, ...attributes }))

const isTagManagerLoaded = (): boolean => document.getElementById(TAG_MANAGER_ID) !== null

export const loadTagManager = (containerId: string): void => {
  if (isTagManagerLoaded()) return
  ;(window.dataLayer ??= []).push({ "gtm.start": Date.now(), event: "gtm.js" })
  const origin = runtimeSetting("MARKETING_GTM_ORIGIN") || "https://www.googletagmanager.com"
  addScript({ id: TAG_MANAGER_ID, src: `${origin}/gtm.js?id=${encodeURIComponent(containerId)}` })
}

export const markTagManagerAuthenticated = (): void => {
  if (!isTagManagerLoaded()) return
  const dataLayer = (window.dataLayer ??= [])
  if (!dataLayer.some((entry) => "user_authenticated" in entry)) dataLayer.push({ user_authenticated: true })
}

const isHubSpotTrackingLoaded = (): boolean => document.getElementById(HUBSPOT_ID) !== null

export const loadHubSpotTracking = (portalId: string): void => {
  if (isHubSpotTrackingLoaded()) return
  const origin = runtimeSetting("HUBSPOT_SCRIPT_ORIGIN") || "https://js.hs-scripts.com"
  addScript({ id: HUBSPOT_ID, src: `${origin}/${encodeURIComponent(portalId)}.js`, defer: true })
}

/**
 * A script that has run can't be unloaded, and these must not see the signed-in app. So if one is on the page, a sign-in
 * continues in a new document. Returns false when none is, and the caller navigates as usual.
 */
export const replaceLocationIfMarketingScripts = (path: string): boolean => {
  if (!isTagManagerLoaded() && !isHubSpotTrackingLoaded()) return false
  window.location.replace(path)
  return true
}
