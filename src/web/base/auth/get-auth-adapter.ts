import { isDesktopApp } from "../client-identity.ts"
import { runtimeSetting } from "../runtime-configuration.ts"
import type { AuthAdapter } from "./auth-adapter.ts"
import { makeAuth0AuthAdapter } from "./browser-auth-adapter.ts"
import { calendarConsentPolicy } from "./calendar-consent.ts"
import { makeDesktopAuthAdapter } from "./desktop-auth-adapter.ts"
import { selectHermeticAuthAdapter } from "./hermetic-auth-adapter.ts"
import { identitySettings } from "./identity-client.ts"

/** The test switch comes first, so that a test build inside the desktop app signs in the same way. */
const chooseAuthAdapter = (): AuthAdapter => {
  if (runtimeSetting("AUTH_FAKE") === "1") return selectHermeticAuthAdapter()
  if (isDesktopApp()) return makeDesktopAuthAdapter()
  return makeAuth0AuthAdapter({ ...identitySettings(), calendarConsent: calendarConsentPolicy })
}

let chosen: AuthAdapter | undefined

/** The page's one adapter: the first call chooses it. */
export const getAuthAdapter = (): AuthAdapter => (chosen ??= chooseAuthAdapter())

/** For tests, which share a page: replaces the adapter. With undefined, the next call chooses again. */
export const replaceAuthAdapter = (adapter: AuthAdapter | undefined): void => {
  chosen = adapter
}
