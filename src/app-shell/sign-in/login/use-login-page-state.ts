import { useAtom } from "@effect/atom-react"
import { useNavigate } from "@tanstack/react-router"
import { useState } from "react"
import { LOGIN_CALLBACK_FAILED } from "#contract/session/desktop-auth.ts"
import { authErrorAtom } from "#web/account/auth-actions.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { acceptedReturnPath } from "#web/base/same-origin-path.ts"
import { useQuery } from "../../root/query.ts"
import { AUTH_ERROR_COPY } from "../denial-copy.ts"
import type { AuthEntryPath } from "../sign-in-memory.ts"
import { useInAppBrowserBanner } from "./in-app-browser.ts"

export const useLoginPageState = (path: AuthEntryPath) => {
  const showWebViewBanner = useInAppBrowserBanner()
  // Read once: dismissing an error clears the query, and the next sign-in still needs the return path.
  const [query] = useState(useQuery())
  const [authError, setAuthError] = useAtom(authErrorAtom)
  const [isDismissed, setDismissed] = useState(false)
  const navigate = useNavigate()

  const hasQueryError = query["error"] === LOGIN_CALLBACK_FAILED && !isDismissed
  return {
    showWebViewBanner,
    displayError: authError ?? (hasQueryError ? query["message"] || AUTH_ERROR_COPY.fallback : null),
    dismissError: () => {
      setAuthError(null)
      setDismissed(true)
      logRejection(navigate({ to: path, replace: true }))
    },
    returnTo: acceptedReturnPath(query["returnTo"]),
    resumesSignup: query["signup"] === "1",
  }
}
