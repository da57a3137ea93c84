import { createHash, randomBytes } from "node:crypto"
import { Effect, Option, Schema, Struct } from "effect"
import {
  buildDesktopAuthStartUrl,
  DESKTOP_AUTH_START_PARAMS,
  UNRECOGNIZED_ERROR_CODE,
} from "#contract/session/desktop-auth.ts"
import { AuthFailureCause, type DesktopLoginProvider } from "#contract/session/session-state.ts"
import { clipped } from "#contract/common/text.ts"
import { formatError } from "../../common/cause-chain.ts"
import type { Fetch } from "../../common/fetch.ts"
import { type NoResponse, postToIdentityService } from "./grant-transport.ts"

const DEFAULT_TOKEN_EXPIRES_IN_SECONDS = 300
/** Each new token makes the app read its data again, so one that seems to expire at once would be renewed forever. */
const MIN_TOKEN_LIFE_SECONDS = 60
const BODY_EXCERPT_MAX_LENGTH = 200

const TERMINAL_AUTH0_ERRORS: ReadonlySet<string> = new Set([
  "invalid_grant",
  "consent_required",
  "login_required",
  "mfa_required",
  "unauthorized_client",
  "access_denied",
])

/** Error codes that may be sent to analytics unchanged. */
const AUTH0_ERROR_CODES: ReadonlySet<string> = new Set([...TERMINAL_AUTH0_ERRORS, "missing_refresh_token", "timeout"])

const GrantFailure = Schema.Struct({
  /** "terminal": a retry can't succeed. */
  verdict: Schema.Literals(["terminal", "transient"]),
  cause: AuthFailureCause,
  errorCode: Schema.optionalKey(Schema.String),
  httpStatus: Schema.optionalKey(Schema.Finite),
})
export type GrantFailure = typeof GrantFailure.Type

export class AuthExchangeFailure extends Schema.TaggedError<AuthExchangeFailure>()(
  "AuthExchangeFailure",
  GrantFailure.fields,
) {}

export class AuthRefreshFailure extends Schema.TaggedError<AuthRefreshFailure>()(
  "AuthRefreshFailure",
  GrantFailure.fields,
) {}

const Auth0TokenResponse = Schema.Struct({
  access_token: Schema.String,
  refresh_token: Schema.optionalKey(Schema.String),
  expires_in: Schema.optionalKey(Schema.Finite),
  id_token: Schema.optionalKey(Schema.String),
})
const Auth0ErrorResponse = Schema.Struct({ error: Schema.optionalKey(Schema.String) })

const decodeTokens = Schema.decodeOption(Schema.fromJsonString(Auth0TokenResponse))
const decodeError = Schema.decodeOption(Schema.fromJsonString(Auth0ErrorResponse))

export interface TokenSet {
  readonly access: string
  readonly refresh?: string | undefined
  /** Epoch milliseconds. */
  readonly expiresAt: number
  readonly idToken?: string | undefined
}

export interface Authorization {
  readonly authorizeUrl: string
  readonly verifier: string
  readonly state: string
}

export interface NativeAuthProvider {
  readonly beginAuthorization: (provider: DesktopLoginProvider, connectionScope?: string) => Authorization
  readonly exchangeCode: (code: string, verifier: string) => Effect.Effect<TokenSet, AuthExchangeFailure>
  readonly refresh: (refreshToken: string) => Effect.Effect<TokenSet, AuthRefreshFailure>
  /** Revokes the token in the background. */
  readonly revoke: (refreshToken: string) => Effect.Effect<void>
}

export interface Auth0NativeProviderConfig {
  readonly domain: string
  readonly clientId: string
  readonly audience: string
  /** Must be the one that the start page gave the identity service. */
  readonly redirectUri: string
  readonly appOrigin: string
  readonly fetch: Fetch
}

const base64Url = (bytes: Buffer): string => bytes.toString("base64url")

const excerptBody = (text: string): string => clipped(text.replace(/\s+/g, " ").trim(), BODY_EXCERPT_MAX_LENGTH)

const describeNoResponse = ({ error, ...rest }: NoResponse) => ({ ...rest, error: formatError(error) })

const classifyErrorBody = (logMessage: string, status: number, text: string): Effect.Effect<never, GrantFailure> => {
  const code = Option.getOrUndefined(decodeError(text))?.error
  const verdict = code !== undefined && TERMINAL_AUTH0_ERRORS.has(code) ? "terminal" : "transient"
  const detail = code === undefined ? { bodyExcerpt: excerptBody(text) } : { errorCode: code }
  return Effect.logWarning(logMessage).pipe(
    Effect.annotateLogs({ status, reason: verdict, cause: "http_error", ...detail }),
    Effect.andThen(
      Effect.fail<GrantFailure>({
        verdict,
        cause: "http_error",
        httpStatus: status,
        ...(code !== undefined && { errorCode: AUTH0_ERROR_CODES.has(code) ? code : UNRECOGNIZED_ERROR_CODE }),
      }),
    ),
  )
}

/** The authorization-code flow with PKCE. It keeps no state between calls. */
export const makeAuth0NativeProvider = (
  { appOrigin, audience, clientId, domain, fetch, redirectUri }: Auth0NativeProviderConfig,
  now: () => number = Date.now,
): NativeAuthProvider => {
  const runGrant = Effect.fnUntraced(function* (
    label: "exchange" | "refresh",
    parameters: Record<string, string>,
  ): Effect.fn.Return<TokenSet, GrantFailure> {
    const logMessage = `auth.token.${label}.failure`
    const { ok, status, text } = yield* postToIdentityService(fetch, `https://${domain}/oauth/token`, {
      contentType: "application/x-www-form-urlencoded",
      body: new URLSearchParams(parameters).toString(),
    }).pipe(
      Effect.tapError((failure) =>
        Effect.annotateLogs(Effect.logWarning(logMessage), { reason: "transient", ...describeNoResponse(failure) }),
      ),
      Effect.mapError((failure): GrantFailure => ({ verdict: "transient", ...Struct.omit(failure, ["error"]) })),
    )
    if (!ok) return yield* classifyErrorBody(logMessage, status, text)

    const tokens = decodeTokens(text)
    if (Option.isNone(tokens)) {
      yield* Effect.annotateLogs(Effect.logError(logMessage), { reason: "transient", cause: "malformed" })
      return yield* Effect.fail<GrantFailure>({ verdict: "transient", cause: "malformed", httpStatus: status })
    }
    const { access_token, expires_in = DEFAULT_TOKEN_EXPIRES_IN_SECONDS, id_token, refresh_token } = tokens.value
    const expiresAt = now() + Math.max(expires_in, MIN_TOKEN_LIFE_SECONDS) * 1000
    return { access: access_token, refresh: refresh_token, expiresAt, idToken: id_token }
  })

  const warnOfRevocation = (annotations: Record<string, unknown>) =>
    Effect.annotateLogs(Effect.logWarning("auth.token.revoke.failure"), annotations)

  return {
    beginAuthorization: (provider, connectionScope) => {
      const verifier = base64Url(randomBytes(32))
      const state = base64Url(randomBytes(32))
      const query = new URLSearchParams({
        [DESKTOP_AUTH_START_PARAMS.state]: state,
        [DESKTOP_AUTH_START_PARAMS.codeChallenge]: base64Url(createHash("sha256").update(verifier).digest()),
        [DESKTOP_AUTH_START_PARAMS.provider]: provider,
      })
      if (connectionScope !== undefined) query.set(DESKTOP_AUTH_START_PARAMS.connectionScope, connectionScope)
      return { authorizeUrl: `${buildDesktopAuthStartUrl(appOrigin)}?${query}`, verifier, state }
    },
    exchangeCode: (code, verifier) =>
      runGrant("exchange", {
        grant_type: "authorization_code",
        client_id: clientId,
        code,
        code_verifier: verifier,
        redirect_uri: redirectUri,
      }).pipe(Effect.mapError((failure) => new AuthExchangeFailure(failure))),
    refresh: (refreshToken) =>
      runGrant("refresh", {
        grant_type: "refresh_token",
        client_id: clientId,
        refresh_token: refreshToken,
        audience,
      }).pipe(Effect.mapError((failure) => new AuthRefreshFailure(failure))),
    revoke: (refreshToken) =>
      postToIdentityService(fetch, `https://${domain}/oauth/revoke`, {
        contentType: "application/json",
        body: JSON.stringify({ client_id: clientId, token: refreshToken }),
      }).pipe(
        Effect.matchEffect({
          onSuccess: ({ ok, status }) => (ok ? Effect.void : warnOfRevocation({ status, cause: "http_error" })),
          onFailure: (failure) => warnOfRevocation(describeNoResponse(failure)),
        }),
        Effect.forkDetach({ startImmediately: true }),
        Effect.asVoid,
      ),
  }
}
