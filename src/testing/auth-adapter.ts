import { Effect } from "effect"
import { onTestFinished } from "vitest"
import type { AuthAdapter } from "#web/base/auth/auth-adapter.ts"
import { replaceAuthAdapter } from "#web/base/auth/get-auth-adapter.ts"
import { makeHermeticAuthAdapter } from "#web/base/auth/hermetic-auth-adapter.ts"

/** Signs the page in with this bearer token until the running test ends; `overrides` replaces single operations. */
export const signInWith = (token: string, overrides: Partial<AuthAdapter> = {}): void => {
  const adapter = makeHermeticAuthAdapter({ providerUserId: "someone", secret: "" })
  replaceAuthAdapter({ ...adapter, getAccessToken: () => Effect.as(adapter.getAccessToken(), token), ...overrides })
  onTestFinished(() => replaceAuthAdapter(undefined))
}
