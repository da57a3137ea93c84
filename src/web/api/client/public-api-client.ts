import type { ApiGroup } from "./endpoint-types.ts"
import { optionalAuthHttpClient, publicHttpClient, uncorrelatedHttpClient } from "./http-clients.ts"
import { makeTypedClient } from "./typed-client.ts"

type GroupNamed<Identifier extends string> = ApiGroup & { readonly identifier: Identifier }

type PublicGroup = GroupNamed<
  "desktopAuthStart" | "artifactLibraryPublic" | "artifactLibraryInvitation" | "invitationsByToken"
>

/** For visitors who haven't signed in. It never sends a token. */
export const PublicApiClient = makeTypedClient<PublicGroup>(publicHttpClient)

/** For the public share page. It sends no analytics session, and a token only if the visitor is signed in. */
export const ShareLinkApiClient = makeTypedClient<PublicGroup>(optionalAuthHttpClient)

/** For the share page's reading signal, which doesn't identify the reader. */
export const ReadingSignalClient = makeTypedClient<GroupNamed<"artifactLibraryInvitation">>(uncorrelatedHttpClient)
