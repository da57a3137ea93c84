import { Effect } from "effect"
import {
  FetchHttpClient,
  HttpClient,
  type HttpClientError,
  HttpClientRequest,
  type HttpClientResponse,
} from "effect/http"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { getAuthAdapter } from "#web/base/auth/get-auth-adapter.ts"
import { currentUserSession, getSessionToken, sessionAccessToken } from "#web/base/auth/user-session.ts"
import { clientVersionHeader, desktopVersionHeader, isDesktopApp } from "#web/base/client-identity.ts"
import { acceptSourceTypesHeader } from "#web/base/source-types.ts"
import { withBaseUrl } from "./base-url.ts"
import { comparedByReference } from "./compared-by-reference.ts"
import { checkUpgradeRequired } from "./upgrade-check.ts"

/** The headers are computed for each request, because the analytics session changes while the page is open. */
const withHeaders = (headers: () => Record<string, string>) =>
  HttpClient.mapRequest((request) => HttpClientRequest.setHeaders(request, headers()))

const withCorrelation = withHeaders(() => getAnalytics().getCorrelationHeaders())

/**
 * The base of all clients for the backend. It sends no tracing headers, for which a browser would need a preflight
 * request.
 */
const backendHttpClient = Effect.runSync(Effect.provide(HttpClient.HttpClient, FetchHttpClient.layer)).pipe(
  comparedByReference,
  HttpClient.transformResponse(Effect.provideService(HttpClient.TracerPropagationEnabled, false)),
  HttpClient.mapRequest(HttpClientRequest.updateUrl(withBaseUrl)),
  withHeaders(() => ({ ...desktopVersionHeader(), ...clientVersionHeader() })),
  HttpClient.tap(checkUpgradeRequired),
)

/**
 * Keeps what a user has read out of the browser's cache, where it would outlast the sign-out. The desktop app has no
 * cache on the disk, and its requests have another origin: with this option, each would repeat its preflight request.
 */
const uncached = HttpClient.transformResponse(
  Effect.provideServiceEffect(
    FetchHttpClient.RequestInit,
    Effect.sync((): RequestInit => (isDesktopApp() ? {} : { cache: "no-store" })),
  ),
)

/** For pages whose visitors must not be joined to an analytics session. */
export const uncorrelatedHttpClient: HttpClient.HttpClient = backendHttpClient.pipe(
  uncached,
  withHeaders(acceptSourceTypesHeader),
)

export const publicHttpClient: HttpClient.HttpClient = uncorrelatedHttpClient.pipe(withCorrelation)

/** The token isn't cached here, because the adapter knows when to renew it. */
const withBearer = (request: HttpClientRequest.HttpClientRequest) =>
  Effect.map(sessionAccessToken, (token) => HttpClientRequest.bearerToken(request, token))

/**
 * The backend can refuse a token that still looks valid here, for example after its signing key was replaced. The
 * request is then repeated once, with a new token.
 */
const repeatIfRefused = (
  sending: Effect.Effect<HttpClientResponse.HttpClientResponse, HttpClientError.HttpClientError>,
  request: HttpClientRequest.HttpClientRequest,
) =>
  Effect.gen(function* () {
    const refusal = yield* sending
    if (refusal.status !== 401) return refusal
    const refused = request.headers["authorization"]?.slice("Bearer ".length)
    const token = yield* Effect.catchDefect(getSessionToken(refused), () => Effect.undefined)
    if (token === refused) return refusal
    const response = token ? yield* publicHttpClient.execute(HttpClientRequest.bearerToken(request, token)) : refusal
    if (response.status === 401) currentUserSession().recheck()
    return response
  })

export const authenticatedHttpClient: HttpClient.HttpClient = publicHttpClient.pipe(
  HttpClient.mapRequestInputEffect(withBearer),
  HttpClient.transform(repeatIfRefused),
)

export const optionalAuthHttpClient: HttpClient.HttpClient = uncorrelatedHttpClient.pipe(
  HttpClient.mapRequestInputEffect((request) =>
    Effect.suspend(() => getAuthAdapter().isAuthenticated()).pipe(
      Effect.flatMap((signedIn) => (signedIn ? withBearer(request) : Effect.succeed(request))),
      // Nothing is lost: the backend also responds to a visitor without a token.
      Effect.catchDefect(() => Effect.succeed(request)),
    ),
  ),
)

/**
 * For requests that outlive the page. It doesn't ask the adapter for a token, because a page that is closing can't
 * wait.
 */
export const keepaliveHttpClient: HttpClient.HttpClient = backendHttpClient.pipe(
  withCorrelation,
  HttpClient.transformResponse(Effect.provideService(FetchHttpClient.RequestInit, { keepalive: true })),
)
