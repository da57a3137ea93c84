import { RegistryContext, useAtomSet } from "@effect/atom-react"
import { Cause, Exit, Option } from "effect"
import { useContext, useRef, useState } from "react"
import { authErrorAtom, loginWithEmailRedirectAtom, loginWithPopupAtom } from "#web/account/auth-actions.ts"
import { isAccessEndedRefusal, reloadCurrentUser, userOf } from "#web/account/current-user.ts"
import type { AuthMode, PopupLoginFailed } from "#web/base/auth/auth-adapter.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { asksToVerify } from "../denial-copy.ts"
import { restartAfterVerification } from "../restart-after-verification.ts"
import { trackLoginSuccess } from "../sign-in-memory.ts"
import { useEnterApp } from "../use-enter-app.ts"
import { prefersRedirectLogin } from "./in-app-browser.ts"

const LOGIN_FAILED = "Login failed. Please try again."

const POPUP_FAILURE_TEXTS = {
  blocked: "Popups are blocked. Please allow popups for this site.",
  timeout: "Login timed out. Please try again.",
  unknown: LOGIN_FAILED,
}

interface Options {
  readonly returnTo?: string | undefined
  readonly mode?: AuthMode
  readonly defaultSource?: string
}

export const useEmailLogin = ({ returnTo, mode = "login", defaultSource }: Options) => {
  const registry = useContext(RegistryContext)
  const loginWithRedirect = useAtomSet(loginWithEmailRedirectAtom)
  const loginWithPopup = useAtomSet(loginWithPopupAtom, { mode: "promiseExit" })
  const setAuthError = useAtomSet(authErrorAtom)
  const enterApp = useEnterApp()
  const [pending, setPending] = useState(false)
  const latestAttempt = useRef(0)

  const explain = (failure: PopupLoginFailed | undefined): void => {
    if (failure?.reason === "cancelled") return
    if (failure?.reason === "unknown" && asksToVerify(failure.message)) {
      setAuthError(failure.message)
      return logRejection(restartAfterVerification(failure.message, returnTo), "Ending the session")
    }
    setAuthError(POPUP_FAILURE_TEXTS[failure?.reason ?? "unknown"])
  }

  // Not an effect, because the login router unmounts the page in the same render in which the user becomes known.
  const admit = async (): Promise<void> => {
    setPending(true)
    const result = await reloadCurrentUser(registry)
    setPending(false)
    const user = userOf(result)
    if (user) {
      trackLoginSuccess(user.id, user.providerUserId, defaultSource)
      enterApp(returnTo ?? "/")
    } else if (!isAccessEndedRefusal(result)) {
      setAuthError(LOGIN_FAILED)
    }
  }

  const triggerEmailLogin = async (): Promise<void> => {
    if (prefersRedirectLogin()) return loginWithRedirect({ returnTo, mode })
    const attempt = ++latestAttempt.current
    const exit = await loginWithPopup(mode)
    // A second click takes over the popup, and both calls get its result. Only the latest one handles it.
    if (attempt !== latestAttempt.current) return
    return Exit.isSuccess(exit) ? admit() : explain(Option.getOrUndefined(Cause.findErrorOption(exit.cause)))
  }

  return { triggerEmailLogin, pending }
}
