import type { Auth0Client, Auth0ClientOptions } from "@auth0/auth0-spa-js"
import { isDesktopApp } from "../client-identity.ts"
import { runtimeSetting } from "../runtime-configuration.ts"

export type IdentityClient = Pick<
  Auth0Client,
  "getUser" | "handleRedirectCallback" | "isAuthenticated" | "loginWithPopup" | "loginWithRedirect" | "logout"
> & { readonly getTokenSilently: (options?: { readonly cacheMode?: "off" }) => Promise<string | undefined> }

export interface IdentitySettings {
  readonly domain: string
  readonly clientId: string
  readonly audience: string
  readonly redirectUri: string
}

export const usesIdentityClient = (): boolean => runtimeSetting("AUTH_FAKE") !== "1" && !isDesktopApp()

export const identitySettings = (): IdentitySettings => ({
  domain: runtimeSetting("AUTH0_DOMAIN"),
  clientId: runtimeSetting("AUTH0_CLIENT_ID"),
  audience: runtimeSetting("AUTH0_AUDIENCE"),
  redirectUri: `${window.location.origin}/auth/callback`,
})

export const isIdentityConfigured = ({ clientId, domain }: IdentitySettings): boolean =>
  domain !== "" && clientId !== ""

/** Tokens stay in memory, out of reach of whatever reads storage; after a reload the silent fallback fetches new ones. */
export const clientOptions = ({ audience, clientId, domain, redirectUri }: IdentitySettings): Auth0ClientOptions => ({
  domain,
  clientId,
  authorizationParams: { ...(audience ? { audience } : {}), redirect_uri: redirectUri },
  useCookiesForTransactions: true,
  useRefreshTokens: true,
  useRefreshTokensFallback: true,
  cacheLocation: "memory",
  // If the connection breaks during a silent sign-in, the SDK notices only by this timeout. Its default is one minute.
  authorizeTimeoutInSeconds: 15,
})

/**
 * Lets concurrent requests share one attempt for a token. The client itself queues them behind a lock: for a visitor
 * who is signed out each would fail in a round trip of its own, and on a slow network they would time out in the queue.
 */
export const sharingTokenAttempts = (client: IdentityClient, { startNow = false } = {}): IdentityClient => {
  // An early attempt is kept until the first request uses it, even if it has settled by then.
  let attempt = startNow ? client.getTokenSilently() : undefined
  attempt?.catch(() => {}) // The first request gets the failure.
  let popup: Promise<void> | undefined

  /** The result of an attempt from before a sign-in or a sign-out is no longer valid after it. */
  const changingSession = <A>(step: Promise<A>): Promise<A> => step.finally(() => (attempt = undefined))

  return {
    getUser: () => client.getUser(),
    isAuthenticated: () => client.isAuthenticated(),
    loginWithRedirect: (options) => client.loginWithRedirect(options),
    loginWithPopup: (options, config) => (popup = changingSession(client.loginWithPopup(options, config))),
    handleRedirectCallback: (url) => changingSession(client.handleRedirectCallback(url)),
    logout: (options) => changingSession(client.logout(options)),
    getTokenSilently: async (options) => {
      // The SDK would take the answer to this request for the popup's, and close the popup.
      await popup?.catch(() => {}) // Whoever opened it gets the failure.
      const own = (attempt ??= client.getTokenSilently(options))
      return own.finally(() => {
        if (attempt === own) attempt = undefined
      })
    },
  }
}

let pageClient: Promise<IdentityClient> | undefined

/** The page's one client, since it holds the tokens. */
export const loadIdentityClient = (options: Auth0ClientOptions, { startNow = false } = {}): Promise<IdentityClient> =>
  (pageClient ??= import("@auth0/auth0-spa-js")
    .then(({ Auth0Client }) => sharingTokenAttempts(new Auth0Client(options), { startNow }))
    .catch((error: unknown) => {
      pageClient = undefined // The network may be back at the next try.
      throw error
    }))

export const fetchTokenEarly = (settings: IdentitySettings): void => {
  // Nothing is lost by a failure: the app's first request loads the client again, and reports it.
  if (isIdentityConfigured(settings)) loadIdentityClient(clientOptions(settings), { startNow: true }).catch(() => {})
}
