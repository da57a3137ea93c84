import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { LibraryUnavailable, ShareLinkNotFound } from "./library-errors.ts"
import { ReadingMarker, ShareToken } from "./public-share.ts"

/**
 * Needs no bearer token. A pending link preserves a share token during a sign-in: the backend recognises the browser
 * afterwards.
 */
export class ArtifactLibraryInvitationGroup extends HttpApiGroup.make("artifactLibraryInvitation")
  .add(
    HttpApiEndpoint.post("mintPendingLink", "/artifact-library/share/pending-link", {
      payload: Schema.Struct({ token: ShareToken }),
    }),
    HttpApiEndpoint.post("redeemPendingLink", "/artifact-library/share/pending-link/redeem", {
      success: Schema.Struct({ token: Schema.String }),
      error: [ShareLinkNotFound, LibraryUnavailable],
    }),
    HttpApiEndpoint.post("signalReading", "/artifact-library/share/signal", {
      payload: Schema.Struct({ token: ShareToken, marker: ReadingMarker }),
    }),
  )
  .prefix(API_V1_PREFIX) {}
