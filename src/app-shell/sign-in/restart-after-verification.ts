import { Effect } from "effect"
import { getAuthAdapter } from "#web/base/auth/get-auth-adapter.ts"
import { loginErrorPath } from "./sign-in-memory.ts"

/**
 * With an unverified address the identity service keeps a session that every new try would fail on. So that is ended,
 * and the visitor comes back to the login page with the service's message.
 */
export const restartAfterVerification = (message: string, returnTo: string | null | undefined): Promise<void> =>
  Effect.runPromise(getAuthAdapter().clearSessionAndRedirect(loginErrorPath(message, returnTo)))
