import { isDesktopApp } from "./client-identity.ts"
import { API_BASE_URL, runtimeSetting } from "./runtime-configuration.ts"

/** Where this page is served from: `orvo://desktop` inside the desktop app, also on the local desktop. */
export const pageOrigin = (): string => window.origin ?? window.location.origin

/** The URL of an app path for other people, such as a share link. The desktop app's own origin is no use to them. */
export const webUrl = (path: string): string => {
  if (!isDesktopApp()) return pageOrigin() + path
  const domain = runtimeSetting("APP_DOMAIN")
  return (domain ? `https://app.${domain}` : API_BASE_URL) + path
}
