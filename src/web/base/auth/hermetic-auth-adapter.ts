import { Effect } from "effect"
import { getAnalytics } from "../analytics/analytics.ts"
import { isNonProductionEnvironment, runtimeSetting } from "../runtime-configuration.ts"
import type { AuthAdapter } from "./auth-adapter.ts"
import { EVAL_BYPASS_SECRET_MIN_LENGTH, EVAL_BYPASS_TOKEN_PREFIX } from "./eval-bypass.ts"

interface HermeticAuthConfig {
  readonly providerUserId: string
  readonly secret: string
}

/** A fixed identity for automated runs against a test backend. It starts signed in, and any login signs it in again. */
export const makeHermeticAuthAdapter = ({
  providerUserId,
  secret,
  name,
}: HermeticAuthConfig & { readonly name?: string | undefined }): AuthAdapter => {
  let signedOut = false
  const isActive = () => providerUserId !== "" && !signedOut
  const signIn = () => Effect.sync(() => void (signedOut = false))
  const signOut = () => Effect.sync(() => void (signedOut = true))
  return {
    isLoading: () => Effect.succeed(false),
    isAuthenticated: () => Effect.sync(isActive),
    getAccessToken: () =>
      Effect.suspend(() =>
        isActive()
          ? Effect.succeed(`${EVAL_BYPASS_TOKEN_PREFIX}${providerUserId}:${secret}`)
          : Effect.die(new Error("fake adapter: getAccessToken called with no active session")),
      ),
    getProfileName: () => Effect.sync(() => (isActive() ? (name ?? null) : null)),
    loginWithGoogle: signIn,
    loginWithMicrosoft: signIn,
    loginWithPopup: signIn,
    loginWithEmailRedirect: signIn,
    handleRedirectCallback: () => Effect.succeed({}),
    clearSessionAndRedirect: (path) =>
      Effect.andThen(
        signOut(),
        Effect.sync(() => window.location.assign(window.location.origin + path)),
      ),
    logout: signOut,
  }
}

export const readHermeticAuthConfig = (): HermeticAuthConfig | null => {
  const providerUserId = runtimeSetting("AUTH_FAKE_USER_ID")
  const secret = runtimeSetting("AUTH_FAKE_SECRET")
  if (providerUserId === "" || secret === "") return null
  if (providerUserId.includes(":")) {
    throw new Error(
      "AUTH_FAKE_USER_ID must not contain a colon: the bypass token parser splits on the first colon only.",
    )
  }
  if (secret.length < EVAL_BYPASS_SECRET_MIN_LENGTH) {
    throw new Error(
      `AUTH_FAKE_SECRET must be at least ${EVAL_BYPASS_SECRET_MIN_LENGTH} characters: the backend's fence refuses shorter secrets, so every request would fail with 401 instead of signing in.`,
    )
  }
  return { providerUserId, secret }
}

export const selectHermeticAuthAdapter = (): AuthAdapter => {
  if (!isNonProductionEnvironment()) {
    throw new Error(
      `AUTH_FAKE is on in the environment "${runtimeSetting("ENVIRONMENT")}". Test sign-in must never run in production; the adapter is not made.`,
    )
  }
  const config = readHermeticAuthConfig()
  if (!config) {
    throw new Error(
      "AUTH_FAKE is on, but AUTH_FAKE_USER_ID or AUTH_FAKE_SECRET is missing or empty; no malformed token is made.",
    )
  }
  getAnalytics().trackEvent("auth.hermetic.selected")
  return makeHermeticAuthAdapter({ ...config, name: runtimeSetting("AUTH_FAKE_NAME") || undefined })
}
