import { Cause, Effect } from "effect"
import { ResponseError, timeLimit } from "#web/api/client/failures.ts"
import { ShareLinkApiClient } from "#web/api/client/public-api-client.ts"
import { ArtifactLibraryInvitationGroup } from "#web/api/library/artifact-library-invitation-group.ts"
import { getAuthAdapter } from "#web/base/auth/get-auth-adapter.ts"
import { errorTagOf } from "#web/base/error-tag.ts"

export const PENDING_LINK_TIMEOUT = "5 seconds"

const EXPECTED_FAILURES: ReadonlySet<string> = new Set(["ShareLinkNotFound", "LibraryUnavailable"])

/** Logs only the error's tag and status, because the error may contain the token. */
const orNull = <A, E>(step: "keep" | "redeem", call: Effect.Effect<A, E>): Effect.Effect<A | null> =>
  Effect.catchCause(timeLimit(PENDING_LINK_TIMEOUT)(call), (cause) => {
    const error = Cause.squash(cause)
    const failure = errorTagOf(error) ?? "Unknown"
    const status = error instanceof ResponseError ? error.status : null
    if (!EXPECTED_FAILURES.has(failure)) console.warn(`Pending link ${step} failed`, { failure, status })
    return Effect.succeed(null)
  })

/**
 * A browser holds its tokens in memory, so a page that has just loaded counts as signed out until it has fetched one.
 * This waits for that attempt, and ignores its failure: the visitor is then taken to be signed out.
 */
const signInSettled = Effect.suspend(() => getAuthAdapter().getAccessToken()).pipe(
  timeLimit(PENDING_LINK_TIMEOUT),
  Effect.exit,
)

/** Carries a share token across a sign-in. The backend keeps it; neither operation rejects. */
export const pendingShareLink = {
  mint: async (token: string): Promise<void> => {
    const call = ShareLinkApiClient.call(ArtifactLibraryInvitationGroup, "mintPendingLink", { payload: { token } })
    await Effect.runPromise(orNull("keep", call))
  },
  redeem: async (): Promise<string | null> => {
    const call = ShareLinkApiClient.call(ArtifactLibraryInvitationGroup, "redeemPendingLink")
    return (await Effect.runPromise(Effect.andThen(signInSettled, orNull("redeem", call))))?.token ?? null
  },
}
