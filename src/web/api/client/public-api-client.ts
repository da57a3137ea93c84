import type { ApiGroup } from "./endpoint-types.ts"
import { optionalAuthHttpClient, publicHttpClient, uncorrelatedHttpClient } from "./http-clients.ts"
import { makeTypedClient } from "./typed-client.ts"

type GroupNamed<Identifier extends string> = ApiGroup & { readonly identifier: Identifier }

type PublicGroup = GroupNamed<
  "desktopAuthStart" | "artifactLibraryPublic" | "artifactLibraryInvitation" | "invitationsByToken"
>

/** For visitors who haven't signed in: never sends a token. */
export const PublicApiClient = makeTypedClient<PublicGroup>(publicHttpClient)

/** For the public share page: no analytics session, and a token only when the visitor is signed in. */
export const ShareLinkApiClient = makeTypedClient<PublicGroup>(optionalAuthHttpClient)

/** For the share page's reading signal, which says nothing of who reads. */
export const ReadingSignalClient = makeTypedClient<GroupNamed<"artifactLibraryInvitation">>(uncorrelatedHttpClient)
