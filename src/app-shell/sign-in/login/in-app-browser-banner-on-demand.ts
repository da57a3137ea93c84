import { optionalOnDemand } from "#web/base/code-on-demand.tsx"

/** Few visitors arrive in an in-app browser, so the login page doesn't carry the banner's code. */
export const InAppBrowserBanner = optionalOnDemand(
  async () => (await import("./in-app-browser-banner.tsx")).InAppBrowserBanner,
)
