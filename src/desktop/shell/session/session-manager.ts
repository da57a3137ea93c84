import { Effect, Exit, Fiber, Result, Semaphore } from "effect"
import type {
  AuthBeginLoginPayload,
  AuthDiagnosticPayload,
  AuthTokenBody,
  AuthTokenReadyPayload,
  OrganizationChangedPush,
  SessionStateChangedPayload,
  SessionStatus,
  SessionStatusPush,
} from "#contract/session/session-state.ts"
import { clipped } from "#contract/common/text.ts"
import { formatError } from "../../common/cause-chain.ts"
import { makeListenerRegistry, type Unsubscribe } from "../../common/listener-registry.ts"
import { makeLogger } from "../../common/logger.ts"
import type { RunFork } from "../../common/run-fork.ts"
import { makeTaskSlot } from "../../common/task-slot.ts"
import { NoAuth0ConfigError } from "../auth0-settings.ts"
import type { AuthTokenStore, PersistedToken } from "./auth-token-store.ts"
import type { GrantFailure, NativeAuthProvider, TokenSet } from "./auth0-native-provider.ts"
import {
  type AuthErrorCorrelation,
  DEFAULT_PENDING_TTL_MS,
  makePendingLogins,
  type PendingLogin,
} from "./pending-logins.ts"
import { makeRefusalPause } from "./refusal-pause.ts"
import { noToken, type TokenResult, toTokenGetBody } from "./token-result.ts"
import { tokenSubject } from "./token-subject.ts"

const MAX_DIAGNOSTIC_ERROR_CODE_LENGTH = 128
const GRANT_SETTLE_LIMIT_MS = 3000

export interface SessionManagerDeps {
  readonly provider: NativeAuthProvider
  readonly runFork: RunFork
  readonly store?: AuthTokenStore
  /** The store holds a development token, which is used instead of asking the identity service for one. */
  readonly hermetic?: boolean
  readonly configValid?: boolean
  readonly pendingLoginTtlMs?: number
  readonly now?: () => number
  readonly pushSessionState?: (change: SessionStateChangedPayload) => void
  /** Whether a push would reach a page. */
  readonly isRendererOpen?: () => boolean
  readonly pushTokenReady?: (answer: AuthTokenReadyPayload) => void
  readonly pushAuthDiagnostic?: (diagnostic: AuthDiagnosticPayload) => void
}

export interface SessionManager {
  readonly beginLogin: (
    request: AuthBeginLoginPayload,
  ) => Effect.Effect<{ readonly authorizeUrl: string }, NoAuth0ConfigError>
  readonly onAuthCode: (code: string, state: string) => Effect.Effect<void>
  readonly onAuthError: (report: { readonly error: string; readonly state?: string }) => AuthErrorCorrelation
  readonly consumePendingLogin: (state: string) => PendingLogin | undefined
  readonly pendingLoginCount: () => number
  /** Null if nobody is signed in, or if the access token has expired. */
  readonly getToken: () => string | null
  /**
   * The valid token, or the result of a refresh that all callers share. A token that the backend has refused is
   * replaced, unless it is new.
   */
  readonly requestToken: (options?: {
    readonly forceRefresh?: boolean
    readonly refused?: string
  }) => Effect.Effect<TokenResult>
  /**
   * Completes when no token is on its way from the identity service, or after 3 s. Whoever closes connections must wait
   * for it: a refresh token works once, so losing the answer to a refresh signs the user out.
   */
  readonly grantsSettled: Effect.Effect<void>
  /** For the end of the app: no refresh begins any more, and one in progress gets the same time. */
  readonly stopRefreshing: Effect.Effect<void>
  /** The answer is a push with the same id. */
  readonly requestTokenForRenderer: (requestId: string) => Effect.Effect<void>
  /** Signs out. */
  readonly clear: () => Effect.Effect<void>
  /** Restores the stored session without notifying subscribers. */
  readonly hydrate: () => void
  readonly getSessionStatus: () => SessionStatus
  /** The user of the valid token. */
  readonly currentUserId: () => string | null
  /**
   * The session's user, even if the token has expired, as it often has at launch. Outboxes store it with their records.
   */
  readonly heldUserId: () => string | null
  /** Called with every new access token, and with null when a session ends. */
  readonly subscribe: (listener: (token: string | null) => void) => Unsubscribe
  /** Called with the `state` of every completed login, after its token. */
  readonly subscribeLoginComplete: (listener: (state: string) => void) => Unsubscribe
  /** The session's status, and, once only, what the last login left for the next page to start. */
  readonly takeInitialState: () => SessionStatusPush
  readonly emitOrganizationChanged: (change: OrganizationChangedPush) => void
}

const failureDetails = ({ cause, errorCode, httpStatus }: GrantFailure) => ({
  cause,
  ...(errorCode !== undefined && { errorCode: clipped(errorCode, MAX_DIAGNOSTIC_ERROR_CODE_LENGTH) }),
  ...(httpStatus !== undefined && { httpStatus }),
})

/**
 * The only holder of the user's tokens. One lock serialises the code exchange, the refresh, the answers to pages and
 * the sign-out, so that none of them uses a session that another one has changed.
 */
export const makeSessionManager = (deps: SessionManagerDeps): SessionManager => {
  const { configValid = true, now = Date.now, provider, pushAuthDiagnostic, pushSessionState, runFork, store } = deps
  const logger = makeLogger(runFork)
  const tokenListeners = makeListenerRegistry<string | null>()
  const loginListeners = makeListenerRegistry<string>()
  const lock = Semaphore.makeUnsafe(1)
  const logins = makePendingLogins({
    beginAuthorization: provider.beginAuthorization,
    logger,
    now,
    ttlMs: deps.pendingLoginTtlMs ?? DEFAULT_PENDING_TTL_MS,
  })
  /** Set exactly while a user is signed in. */
  let current: PersistedToken | undefined
  let keptForSnapshot: Omit<SessionStatusPush, "status"> = {}
  const refreshTask = makeTaskSlot<TokenResult>(runFork)
  let refusals = makeRefusalPause(now)
  let isStopped = false

  const getSessionStatus = (): SessionStatus => (current ? "authenticated" : "unauthenticated")
  const getToken = (): string | null => (current && now() < current.expiresAt ? current.token : null)

  const storeTokens = ({ access, expiresAt, refresh }: TokenSet): void => {
    // Another user's refresh token would sign that user back in at the next refresh.
    const isSameUser = tokenSubject(current?.token) === tokenSubject(access)
    const refreshToken = refresh ?? (isSameUser ? current?.refreshToken : undefined)
    current = { token: access, expiresAt, ...(refreshToken !== undefined && { refreshToken }) }
    if (!isSameUser) refusals = makeRefusalPause(now)
    refusals.onNewToken()
    const outcome = store?.persist(current)
    if (outcome?.kind === "failed") {
      logger.warn("auth.token.persist.failure", { reason: outcome.reason })
      pushAuthDiagnostic?.({ stage: "token_persist_failed", reason: outcome.reason })
    }
    tokenListeners.emit(access)
  }

  const transitionToUnauthenticated = (): void => {
    const wasAuthenticated = current !== undefined
    current = undefined
    keptForSnapshot = {}
    try {
      store?.clear()
    } catch (error) {
      // The session ends even if the stored token can't be removed.
      logger.warn("auth.token.clear.failure", { error: formatError(error) })
    }
    if (!wasAuthenticated) return
    tokenListeners.emit(null)
    pushSessionState?.({ status: "unauthenticated" })
  }

  const announceLogin = ({ connectionScope, provider, returnTo }: PendingLogin): void => {
    const destination = returnTo === undefined ? {} : { returnTo }
    const calendar = connectionScope === undefined ? {} : { calendarRequested: provider }
    keptForSnapshot = deps.isRendererOpen?.() ? destination : { ...destination, ...calendar }
    pushSessionState?.({ status: "authenticated", ...destination, ...calendar })
  }

  const completeLogin = Effect.fnUntraced(function* (code: string, login: PendingLogin) {
    const startedAt = now()
    const exchange = yield* Effect.result(provider.exchangeCode(code, login.verifier))
    const attempt = { elapsedMs: now() - startedAt, provider: login.provider }
    if (Result.isFailure(exchange)) {
      const { verdict } = exchange.failure
      const details = failureDetails(exchange.failure)
      logger.warn("auth.login.exchange.failure", { verdict, ...details })
      pushAuthDiagnostic?.({ stage: "exchange_failed", reason: verdict, ...attempt, ...details })
      return
    }
    storeTokens(exchange.success)
    announceLogin(login)
    pushAuthDiagnostic?.({ stage: "exchange_succeeded", ...attempt })
    loginListeners.emit(login.state)
    logger.info("auth.login.complete")
  })

  const onAuthCode = Effect.fnUntraced(function* (code: string, state: string) {
    pushAuthDiagnostic?.({ stage: "callback_received" })
    const hadFailed = logins.hasFailed(state)
    const login = logins.consume(state)
    if (login) return yield* lock.withPermit(completeLogin(code, login))
    const unknown = current ? "replay_after_authenticated" : "state_unknown_or_expired"
    const reason = hadFailed ? "attempt_failed" : unknown
    logger.warn("auth.login.callback.rejected", { reason })
    pushAuthDiagnostic?.({ stage: "callback_rejected", reason })
  })

  const cannotRefresh = (reason: "no_config" | "no_refresh_token"): TokenResult => {
    logger.warn("auth.token.refresh.failure", { reason })
    if (reason === "no_refresh_token" && current) transitionToUnauthenticated()
    return noToken(reason)
  }

  const refreshAtIdentityService = Effect.gen(function* () {
    if (isStopped) return noToken("transient")
    if (!configValid) return cannotRefresh("no_config")
    if (current?.refreshToken === undefined) return cannotRefresh("no_refresh_token")
    const startedAt = now()
    const refreshed = yield* Effect.result(provider.refresh(current.refreshToken))
    if (Result.isFailure(refreshed)) {
      const { verdict } = refreshed.failure
      const details = { elapsedMs: now() - startedAt, ...failureDetails(refreshed.failure) }
      pushAuthDiagnostic?.({ stage: "refresh_failed", reason: verdict, ...details })
      if (verdict === "terminal") transitionToUnauthenticated()
      return noToken(verdict)
    }
    storeTokens(refreshed.success)
    logger.info("auth.token.refresh")
    return { token: refreshed.success.access }
  })

  const refreshHermetically = Effect.suspend((): Effect.Effect<TokenResult> => {
    const outcome = store?.load()
    if (outcome?.kind !== "loaded")
      return current ? refreshAtIdentityService : Effect.succeed(noToken("no_refresh_token"))
    current = outcome.token
    return Effect.succeed({ token: current.token })
  })

  const refresh = lock.withPermit(deps.hermetic ? refreshHermetically : refreshAtIdentityService).pipe(
    Effect.catchDefect((error) => {
      logger.error("auth.token.refresh.failure", { reason: "transient", error: formatError(error) })
      return Effect.succeed(noToken("transient"))
    }),
  )

  /**
   * The refresh is independent of its callers: a refresh token can be used only once, so the response must not be lost
   * if a caller is interrupted.
   */
  const runSerializedRefresh = Effect.suspend(() => Fiber.await(refreshTask.run(refresh))).pipe(
    Effect.map((exit) => (Exit.isSuccess(exit) ? exit.value : noToken("transient"))),
  )

  const requestToken: SessionManager["requestToken"] = (options) =>
    Effect.suspend(() => {
      const token = options?.forceRefresh ? null : getToken()
      const mustReplace = token === null || (token === options?.refused && refusals.noteRefusal())
      return mustReplace ? runSerializedRefresh : Effect.succeed({ token })
    })

  const grantsSettled = Effect.asVoid(Effect.timeoutOption(lock.withPermit(Effect.void), GRANT_SETTLE_LIMIT_MS))

  /** A sign-out or login that has happened since then overrides the result. */
  const answerNow = (result: TokenResult): AuthTokenBody => {
    const body = toTokenGetBody(result)
    if ("token" in body) return current ? body : { status: "unauthenticated" }
    if (body.status === "unavailable" || !current) return body
    const token = getToken()
    return token === null ? { status: "unavailable" } : { token }
  }

  const signOut = Effect.gen(function* () {
    const ended = current
    if (configValid && ended?.refreshToken !== undefined) yield* provider.revoke(ended.refreshToken)
    transitionToUnauthenticated()
    if (ended) logger.info("auth.logout.complete")
  })

  return {
    beginLogin: Effect.fnUntraced(function* (request) {
      if (!configValid) {
        logger.error("auth.login.begin.failure", { reason: "no_config" })
        return yield* new NoAuth0ConfigError()
      }
      const authorizeUrl = logins.begin(request)
      logger.info("auth.login.begin", { provider: request.provider })
      return { authorizeUrl }
    }),
    onAuthCode,
    onAuthError: ({ error, state }) => {
      const correlation = logins.markFailed(state)
      if (correlation.correlated) {
        const { attempt, ...verdict } = correlation
        const { calendarRequested, provider } = attempt
        logger.warn("auth.login.callback.error", { error, ...verdict, provider, calendarRequested })
      } else {
        logger.warn("auth.login.callback.error", { error, ...correlation })
      }
      return correlation
    },
    consumePendingLogin: logins.consume,
    pendingLoginCount: logins.count,
    getToken,
    requestToken,
    grantsSettled,
    stopRefreshing: Effect.andThen(
      Effect.sync(() => void (isStopped = true)),
      grantsSettled,
    ),
    requestTokenForRenderer: (requestId) =>
      requestToken().pipe(
        Effect.flatMap((result) =>
          lock.withPermit(Effect.sync(() => deps.pushTokenReady?.({ ...answerNow(result), requestId }))),
        ),
        Effect.catchDefect((error) =>
          Effect.sync(() => logger.warn("auth.token.push.failure", { error: formatError(error) })),
        ),
      ),
    // A sign-out never waits for the identity service to answer a refresh.
    clear: () => Effect.andThen(Effect.sync(refreshTask.interrupt), lock.withPermit(signOut)),
    hydrate: () => {
      const outcome = store?.load()
      if (outcome?.kind === "failed") {
        logger.warn("auth.session.restore.failure", { reason: outcome.reason })
        pushAuthDiagnostic?.({ stage: "session_restore_failed", reason: outcome.reason })
      } else if (outcome?.kind === "loaded") {
        current = outcome.token
        logger.info("auth.session.hydrated")
      }
    },
    getSessionStatus,
    currentUserId: () => tokenSubject(getToken()),
    heldUserId: () => tokenSubject(current?.token),
    subscribe: tokenListeners.add,
    subscribeLoginComplete: loginListeners.add,
    takeInitialState: () => {
      const state = { status: getSessionStatus(), ...keptForSnapshot }
      keptForSnapshot = {}
      return state
    },
    emitOrganizationChanged: (change) => {
      if (current) pushSessionState?.(change)
    },
  }
}
