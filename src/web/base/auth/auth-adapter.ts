import { Data, type Effect } from "effect"

export type AuthMode = "login" | "signup"

export class OAuthCallbackFailed extends Data.TaggedError("OAuthCallbackFailed")<{ readonly message: string }> {}

export class PopupLoginFailed extends Data.TaggedError("PopupLoginFailed")<{
  readonly reason: "cancelled" | "timeout" | "blocked" | "unknown"
  readonly message: string
}> {}

export class MicrosoftLoginUnavailable extends Data.TaggedError("MicrosoftLoginUnavailable") {}

/** What the browser adapter's defects hold. */
export class Auth0SdkError extends Data.TaggedError("Auth0SdkError")<{
  readonly reason: string
  readonly refreshFailureCode?: string
  readonly cause?: unknown
}> {}

export interface MicrosoftLogin {
  readonly connection?: string | undefined
  readonly returnTo?: string | undefined
}

export interface RedirectResult {
  readonly returnTo?: string
}

/**
 * How the page signs in, wherever it runs. What no caller can do anything about, a token that can't be had included, is
 * a defect: whoever must go on without catches the whole cause.
 */
export interface AuthAdapter {
  readonly isLoading: () => Effect.Effect<boolean>
  readonly isAuthenticated: () => Effect.Effect<boolean>
  readonly getAccessToken: () => Effect.Effect<string>
  readonly getProfileName: () => Effect.Effect<string | null>
  readonly loginWithGoogle: (returnTo?: string) => Effect.Effect<void>
  readonly loginWithMicrosoft: (login: MicrosoftLogin) => Effect.Effect<void, MicrosoftLoginUnavailable>
  readonly loginWithPopup: (mode?: AuthMode) => Effect.Effect<void, PopupLoginFailed>
  readonly loginWithEmailRedirect: (returnTo?: string, mode?: AuthMode) => Effect.Effect<void>
  /** Without an address, the page's own is read. */
  readonly handleRedirectCallback: (url?: string) => Effect.Effect<RedirectResult, OAuthCallbackFailed>
  readonly clearSessionAndRedirect: (path: string) => Effect.Effect<void>
  readonly logout: () => Effect.Effect<void>
}
