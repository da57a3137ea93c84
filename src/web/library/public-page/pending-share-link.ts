import { Cause, Effect } from "effect"
import { ResponseError, timeLimit } from "#web/api/client/failures.ts"
import { ShareLinkApiClient } from "#web/api/client/public-api-client.ts"
import { ArtifactLibraryInvitationGroup } from "#web/api/library/artifact-library-invitation-group.ts"
import { errorTagOf } from "#web/base/error-tag.ts"
import { signInSettled } from "./sign-in-settled.ts"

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

/** Carries a share token across a sign-in. The backend keeps it; neither operation rejects. */
export const pendingShareLink = {
  mint: async (token: string): Promise<void> => {
    const call = ShareLinkApiClient.call(ArtifactLibraryInvitationGroup, "mintPendingLink", { payload: { token } })
    await Effect.runPromise(orNull("keep", call))
  },
  redeem: async (): Promise<string | null> => {
    const call = ShareLinkApiClient.call(ArtifactLibraryInvitationGroup, "redeemPendingLink")
    return (
      (await Effect.runPromise(Effect.andThen(signInSettled(PENDING_LINK_TIMEOUT), orNull("redeem", call))))?.token ??
      null
    )
  },
}
