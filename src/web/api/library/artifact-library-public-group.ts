import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { LibraryUnavailable, ShareLinkNotFound, ShareLinkRateLimited } from "./library-errors.ts"
import { ShareOpenResult } from "./public-share.ts"

/** Needs no bearer token. A visitor who sends one may be redirected to the entry itself. */
export class ArtifactLibraryPublicGroup extends HttpApiGroup.make("artifactLibraryPublic")
  .add(
    HttpApiEndpoint.post("openShareLink", "/artifact-library/share/open", {
      payload: Schema.Struct({ token: Schema.String }),
      success: ShareOpenResult,
      error: [ShareLinkNotFound, ShareLinkRateLimited, LibraryUnavailable],
    }),
  )
  .prefix(API_V1_PREFIX) {}
