import { Effect } from "effect"
import { Atom } from "effect/reactivity"
import { currentUserAtom } from "#web/account/current-user.ts"
import { timeLimit } from "#web/api/client/failures.ts"
import { ShareLinkApiClient } from "#web/api/client/public-api-client.ts"
import { cachedAtom } from "#web/api/client/reactivity.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { ArtifactLibraryPublicGroup } from "#web/api/library/artifact-library-public-group.ts"
import type { EntryRef } from "#web/api/library/entry-ref.ts"
import type { PublicPage } from "#web/api/library/public-share.ts"
import { getAuthAdapter } from "#web/base/auth/get-auth-adapter.ts"

export type ShareLinkOutcome =
  | { readonly kind: "full_view"; readonly entry: EntryRef }
  | { readonly kind: "public_page"; readonly page: PublicPage; readonly signedIn: boolean }
  | { readonly kind: "no_access"; readonly signedIn: boolean; readonly invitation: boolean }

/**
 * A page that has just loaded counts as signed out until the app has read its user. That read is awaited, since a second
 * attempt to get a token would ask the identity service again.
 */
const isSignedIn = (get: Atom.AtomContext) =>
  get.resultOnce(currentUserAtom, { suspendOnWaiting: true }).pipe(
    timeLimit("5 seconds"),
    Effect.exit,
    Effect.andThen(() => getAuthAdapter().isAuthenticated()),
    // A public page can be read without the identity service.
    Effect.catchDefect(() => Effect.succeed(false)),
  )

const openShareLink = Effect.fnUntraced(function* (token: string, get: Atom.AtomContext) {
  const signedIn = yield* isSignedIn(get)
  return yield* ShareLinkApiClient.call(ArtifactLibraryPublicGroup, "openShareLink", { payload: { token } }).pipe(
    Effect.map((answer): ShareLinkOutcome =>
      "fullView" in answer
        ? { kind: "full_view", entry: answer.fullView }
        : { kind: "public_page", page: answer.publicPage, signedIn },
    ),
    Effect.catchTag("ShareLinkNotFound", ({ invitation }) =>
      Effect.succeed<ShareLinkOutcome>({ kind: "no_access", signedIn, invitation }),
    ),
  )
})

const outcomeQuery = Atom.family((token: string) => cachedAtom((get) => openShareLink(token, get)))

export const useShareLinkOutcome = (token: string) => {
  const { data, error, refresh } = useQuery(outcomeQuery(token))
  return { outcome: data ?? null, failed: error !== null, retry: refresh }
}
