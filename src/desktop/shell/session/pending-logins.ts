/*
 * Remembers each login between the moment its sign-in URL is handed out and the moment its
 * callback arrives, keyed by the `state` that both share. `begin` stores the login, and `consume`
 * hands it out once and removes it. `markFailed` keeps it but makes it unusable, so that repeated
 * error reports can be recognized. Entries disappear through age, or through eviction when too
 * many are waiting.
 */
import { DESKTOP_PENDING_LOGIN_TTL_MILLIS, isLoginConnectionScope } from "#contract/session/desktop-auth.ts"
import {
  type AuthBeginLoginPayload,
  DESKTOP_LOGIN_PROVIDERS,
  type DesktopLoginProvider,
} from "#contract/session/session-state.ts"
import { clipped } from "#contract/common/text.ts"
import type { Logger } from "../../common/logger.ts"
import type { NativeAuthProvider } from "./auth0-native-provider.ts"

export const DEFAULT_PENDING_TTL_MS = DESKTOP_PENDING_LOGIN_TTL_MILLIS
export const MAX_PENDING_LOGINS = 16
const MAX_LOGGED_INPUT_LENGTH = 128

export interface PendingLogin {
  readonly verifier: string
  readonly state: string
  readonly returnTo: string | undefined
  readonly provider: DesktopLoginProvider
  readonly connectionScope: string | undefined
  /** The identity service has reported an error. The login is kept, so that a later code for its state is rejected. */
  readonly failed: boolean
  readonly createdAt: number
}

/** The login that a reported error belongs to, if it is known. */
export type AuthErrorCorrelation =
  | {
      readonly correlated: true
      readonly attempt: {
        readonly provider: DesktopLoginProvider
        readonly calendarRequested: boolean
        readonly returnTo?: string | undefined
      }
      /** The same attempt has been reported before. */
      readonly replay: boolean
    }
  | { readonly correlated: false; readonly reason: "missing_state" | "unknown" | "expired" }

interface PendingLoginsDeps {
  readonly beginAuthorization: NativeAuthProvider["beginAuthorization"]
  readonly logger: Logger
  readonly now: () => number
  readonly ttlMs: number
}

/** The logins that were started here and aren't complete. A callback is accepted only with the state of one of them. */
export const makePendingLogins = ({ beginAuthorization, logger, now, ttlMs }: PendingLoginsDeps) => {
  const logins = new Map<string, PendingLogin>()

  const sweepExpired = (): void => {
    // A login that is exactly `ttlMs` old is still valid. Deleting from a map while iterating over
    // it is allowed.
    for (const { createdAt, state } of logins.values()) if (now() - createdAt > ttlMs) logins.delete(state)
  }

  const makeRoom = (): void => {
    sweepExpired()
    // A map keeps the order of insertion, and replacing a value in `markFailed` doesn't move its
    // key, so the first key is the oldest login. Expired logins are swept before, so that they
    // don't cost a live one its place. With 16 waiting, one is evicted, 15 is logged, and `begin`
    // brings the count back to 16.
    const [oldest] = logins.keys()
    if (oldest === undefined || logins.size < MAX_PENDING_LOGINS) return
    logins.delete(oldest)
    logger.warn("auth.login.pending.evicted", { pendingCount: logins.size })
  }

  const allowedScope = ({ connectionScope: scope, provider }: AuthBeginLoginPayload): string | undefined => {
    if (scope === undefined || isLoginConnectionScope(provider, scope)) return scope
    // Affects only the logged reason: the scope is dropped in either case.
    const isOfAnother = DESKTOP_LOGIN_PROVIDERS.some((other) => isLoginConnectionScope(other, scope))
    logger.warn("auth.login.connection_scope.rejected", {
      scope: clipped(scope, MAX_LOGGED_INPUT_LENGTH),
      reason: isOfAnother ? "provider_mismatch" : "not_allowlisted",
    })
    return undefined
  }

  const allowedReturnPath = ({ returnTo }: AuthBeginLoginPayload): string | undefined => {
    // "/settings" passes, but "//host/settings" doesn't, because a browser reads two leading
    // slashes as the address of another host.
    if (returnTo === undefined || (returnTo.startsWith("/") && !returnTo.startsWith("//"))) return returnTo
    logger.warn("auth.login.return_to.rejected", { returnTo: clipped(returnTo, MAX_LOGGED_INPUT_LENGTH) })
    return undefined
  }

  return {
    /** Returns the URL at which the user signs in. Disallowed options are dropped; the login itself goes on. */
    begin: (request: AuthBeginLoginPayload): string => {
      const { provider } = request
      const connectionScope = allowedScope(request)
      const returnTo = allowedReturnPath(request)
      const { authorizeUrl, state, verifier } = beginAuthorization(provider, connectionScope)
      // Comes after `beginAuthorization`, so that no waiting login is evicted if that throws.
      makeRoom()
      logins.set(state, { verifier, state, returnTo, provider, connectionScope, failed: false, createdAt: now() })
      return authorizeUrl
    },
    consume: (state: string): PendingLogin | undefined => {
      sweepExpired()
      const login = logins.get(state)
      // A failed login stays in the map, where `hasFailed` can still find it. A successful one is
      // deleted, so the same state can't be used twice.
      if (!login || login.failed) return undefined
      logins.delete(state)
      return login
    },
    markFailed: (state: string | undefined): AuthErrorCorrelation => {
      if (state === undefined) return { correlated: false, reason: "missing_state" }
      // Looked up before the sweep, to tell an expired login from an unknown one. The first report
      // after expiry gives "expired"; the sweep has then removed the entry, so the next gives
      // "unknown".
      const login = logins.get(state)
      sweepExpired()
      if (!login) return { correlated: false, reason: "unknown" }
      if (!logins.has(state)) return { correlated: false, reason: "expired" }
      // `createdAt` is kept, so an error report doesn't prolong the login. `replay` is taken from
      // the entry before this change: false at the first report, true at later ones.
      logins.set(state, { ...login, failed: true })
      const { connectionScope, failed: replay, provider, returnTo } = login
      return {
        correlated: true,
        attempt: { provider, calendarRequested: connectionScope !== undefined, returnTo },
        replay,
      }
    },
    // Doesn't sweep, so a failed login counts until another call removes it, even after its time
    // is up.
    hasFailed: (state: string): boolean => logins.get(state)?.failed === true,
    count: (): number => logins.size,
  }
}
