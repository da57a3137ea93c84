import type { RunFork } from "../../common/run-fork.ts"
import { authErrorLoginPath } from "../session/auth-error-login-path.ts"
import type { AuthErrorCorrelation } from "../session/pending-logins.ts"
import type { SessionManager } from "../session/session-manager.ts"
import type { WindowManager } from "../windows/window-manager.ts"
import type { AuthCallbackIntent } from "./auth-callback.ts"

/** A failure that is reported again, by a reloaded browser tab, must not take the user away from where they are now. */
export const authErrorDelivery = (
  correlation: AuthErrorCorrelation,
  mainWindowOpen: boolean,
): "reveal" | "navigate" | "park" => {
  if (correlation.correlated && correlation.replay) return "reveal"
  return mainWindowOpen ? "navigate" : "park"
}

export interface AuthCallbackHandlerDeps {
  readonly sessionManager: Pick<SessionManager, "onAuthCode" | "onAuthError">
  readonly windowManager: Pick<WindowManager, "isMainWindowOpen" | "reveal">
  readonly runFork: RunFork
}

/** A code is passed to the session and never to a page; an error opens the login page. */
export const makeAuthCallbackHandler = ({ runFork, sessionManager, windowManager }: AuthCallbackHandlerDeps) => {
  let pendingAuthErrorPath: string | undefined

  return {
    onAuthCallback: (intent: AuthCallbackIntent): void => {
      if (intent.kind === "code") return void runFork(sessionManager.onAuthCode(intent.code, intent.state))
      const correlation = sessionManager.onAuthError(intent)
      const path = authErrorLoginPath(intent.error, intent.errorDescription, correlation)
      const delivery = authErrorDelivery(correlation, windowManager.isMainWindowOpen())
      if (delivery === "park") pendingAuthErrorPath = path
      else windowManager.reveal(delivery === "navigate" ? path : undefined)
    },
    /** Returns, once, the path of an error that arrived while there was no main window. */
    consumePendingAuthError: (): string | undefined => {
      const path = pendingAuthErrorPath
      pendingAuthErrorPath = undefined
      return path
    },
  }
}
