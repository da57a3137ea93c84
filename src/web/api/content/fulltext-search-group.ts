/*
 * Declares one authorized GET endpoint for full-text search, which extends the shared search
 * parameters with a match mode and a fuzzy flag that both have defaults.
 */
import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { defaulted } from "#contract/common/field-kinds.ts"
import { Authorization } from "../common/authorization.ts"
import { taggedErrorBodyAt } from "../common/tagged-error-body.ts"
import { FullTextMatchMode, SearchHits, searchParams } from "./search.ts"

/**
 * The fuzzy flag decodes to the text "true" or "false", so a handler must compare it with "true":
 * the text "false" is truthy.
 */
export class FulltextSearchGroup extends HttpApiGroup.make("fulltextSearch")
  .add(
    HttpApiEndpoint.get("searchFulltext", "/search/fulltext", {
      query: {
        ...searchParams,
        matchMode: defaulted(FullTextMatchMode, "terms"),
        fuzzy: defaulted(Schema.Literals(["true", "false"]), "false"),
      },
      success: SearchHits,
      error: taggedErrorBodyAt(500),
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
