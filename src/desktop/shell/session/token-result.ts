import type { AuthTokenBody } from "#contract/session/session-state.ts"

/** "terminal": the identity service refused for good. "transient": a later request may succeed. */
export type NoTokenReason = "no_config" | "no_refresh_token" | "terminal" | "transient"

export type TokenResult = { readonly token: string } | { readonly token: null; readonly reason: NoTokenReason }

export const noToken = (reason: NoTokenReason): TokenResult => ({ token: null, reason })

/** For "unauthenticated", a page shows the sign-in; for "unavailable", only its current request fails. */
export const toTokenGetBody = (result: TokenResult): AuthTokenBody => {
  if (result.token !== null) return { token: result.token }
  const hasEnded = result.reason === "terminal" || result.reason === "no_refresh_token"
  return { status: hasEnded ? "unauthenticated" : "unavailable" }
}
