/*
 * Declares the endpoint that starts research on a website, given its URL and an optional label.
 * The payload schema limits lengths, and an unacceptable URL has its own 422 error. Middleware and
 * prefix apply only to endpoints already added, so a new endpoint belongs before them in the
 * chain.
 */
import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { textUpTo } from "#contract/common/field-kinds.ts"
import { apiError } from "../common/api-error.ts"
import { Authorization } from "../common/authorization.ts"
import { RateLimited } from "../common/shared-errors.ts"

export const KickoffResearchInput = Schema.Struct({
  url: textUpTo(2048),
  sourceLabel: Schema.optionalKey(textUpTo(256)),
})
export type KickoffResearchInput = typeof KickoffResearchInput.Type

export class InvalidWebsiteUrl extends apiError<InvalidWebsiteUrl>()("InvalidWebsiteUrl", 422) {}

/** The research continues in the backend after the response. */
export class WebResearchGroup extends HttpApiGroup.make("webResearch")
  .add(
    HttpApiEndpoint.post("kickoffResearch", "/web-research/kickoff", {
      payload: KickoffResearchInput,
      error: [InvalidWebsiteUrl, RateLimited],
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
