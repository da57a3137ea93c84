import { Effect } from "effect"
import { getAuthAdapter } from "#web/base/auth/get-auth-adapter.ts"
import { loginErrorPath } from "./sign-in-memory.ts"

/**
 * For an unverified e-mail address the identity service keeps a session on which every retry would fail. So the session
 * is ended, and the visitor returns to the login page with the service's message.
 */
export const restartAfterVerification = (message: string, returnTo: string | null | undefined): Promise<void> =>
  Effect.runPromise(getAuthAdapter().clearSessionAndRedirect(loginErrorPath(message, returnTo)))
