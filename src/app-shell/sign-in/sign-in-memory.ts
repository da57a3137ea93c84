import { LOGIN_CALLBACK_FAILED } from "#contract/session/desktop-auth.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import type { AuthMode } from "#web/base/auth/auth-adapter.ts"
import { loginProviderFromUserId } from "#web/base/auth/login-method.ts"
import { acceptedReturnPath } from "#web/base/same-origin-path.ts"
import {
  readLocalStorageItem,
  readSessionStorageItem,
  removeSessionStorageItem,
  writeLocalStorageItem,
  writeSessionStorageItem,
} from "#web/base/storage/browser-storage.ts"
import { clearFirstTouch, readFirstTouch } from "../marketing/first-touch.ts"

// Values that must survive the redirects of the identity service.
const SIGNED_IN_BEFORE_KEY = "orvo_signed_in_before"
const AUTH_SOURCE_KEY = "landing_auth_source"
const PENDING_RETURN_KEY = "auth_pending_return_to"

export const SIGNUP_PAGE_SOURCE = "signup_page"

export type AuthEntryPath = "/login" | "/signup"

export const markSignedInBefore = (): void => writeLocalStorageItem(SIGNED_IN_BEFORE_KEY, "1")

export const defaultSignedOutPath = (): AuthEntryPath =>
  readLocalStorageItem(SIGNED_IN_BEFORE_KEY, (stored) => stored !== null) ? "/login" : "/signup"

const readAuthSource = () => readSessionStorageItem(AUTH_SOURCE_KEY, (source) => source)

export const rememberAuthMode = (mode: AuthMode): void => {
  if (mode === "signup") writeSessionStorageItem(AUTH_SOURCE_KEY, SIGNUP_PAGE_SOURCE)
  else if (readAuthSource() === SIGNUP_PAGE_SOURCE) removeSessionStorageItem(AUTH_SOURCE_KEY)
}

export const authEntryPath = (): AuthEntryPath => (readAuthSource() === SIGNUP_PAGE_SOURCE ? "/signup" : "/login")

/** The page to return to after a failed sign-in. The attempt is over, so the stored value is removed. */
export const takeAuthEntryPath = (): AuthEntryPath => {
  const path = authEntryPath()
  removeSessionStorageItem(AUTH_SOURCE_KEY)
  return path
}

export const clearPendingReturnTo = (): void => removeSessionStorageItem(PENDING_RETURN_KEY)

export const setPendingReturnTo = (path: string | undefined): void =>
  path === undefined ? clearPendingReturnTo() : writeSessionStorageItem(PENDING_RETURN_KEY, path)

export const getPendingReturnTo = (): string | null => readSessionStorageItem(PENDING_RETURN_KEY, (path) => path)

/** Always on "/login", the only URL to which the identity service returns. For a sign-up the query has "signup=1". */
export const loginErrorPath = (message: string, returnTo: string | null | undefined): string => {
  const path = acceptedReturnPath(returnTo)
  return [
    `/login?error=${LOGIN_CALLBACK_FAILED}&message=${encodeURIComponent(message)}`,
    ...(path ? [`returnTo=${encodeURIComponent(path)}`] : []),
    ...(authEntryPath() === "/signup" ? ["signup=1"] : []),
  ].join("&")
}

export const trackLoginSuccess = (userId: string, providerUserId: string, defaultSource = "login_page"): void => {
  const source = readAuthSource() ?? defaultSource
  removeSessionStorageItem(AUTH_SOURCE_KEY)
  const provider = loginProviderFromUserId(providerUserId)
  getAnalytics().trackEvent("auth.login.success", { userId, source, provider, ...readFirstTouch() })
  clearFirstTouch()
}
