import { isDesktopApp } from "#web/base/client-identity.ts"

export const CONNECTORS_SETTINGS_PATH = "/settings?tab=connectors"

/** Where an OAuth flow that starts now goes when it is done. */
export const currentReturnPath = (): string =>
  isDesktopApp() ? CONNECTORS_SETTINGS_PATH : window.location.pathname + window.location.search
