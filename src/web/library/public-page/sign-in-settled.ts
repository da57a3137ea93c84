import { type Duration, Effect } from "effect"
import { timeLimit } from "#web/api/client/failures.ts"
import { getAuthAdapter } from "#web/base/auth/get-auth-adapter.ts"

/**
 * A browser holds its tokens in memory, so a page that has just loaded counts as signed out until it has fetched one.
 * This waits for that attempt, and ignores its failure: the visitor is then taken to be signed out.
 */
export const signInSettled = (patience: Duration.Input): Effect.Effect<void> =>
  Effect.suspend(() => getAuthAdapter().getAccessToken()).pipe(timeLimit(patience), Effect.exit, Effect.asVoid)
