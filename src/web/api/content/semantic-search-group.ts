/*
 * Declares one authorized GET endpoint for semantic search, which adds a creation-time range and a
 * minimum score to the shared parameters. It answers with the same hit list as the full-text
 * search.
 */
import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { defaulted } from "#contract/common/field-kinds.ts"
import { Authorization } from "../common/authorization.ts"
import { taggedErrorBodyAt } from "../common/tagged-error-body.ts"
import { SearchHits, searchParams } from "./search.ts"

/**
 * Each date is optional by itself, so a range can be open at either end. An absent minScore
 * decodes to 0.3.
 */
export class SemanticSearchGroup extends HttpApiGroup.make("semanticSearch")
  .add(
    HttpApiEndpoint.get("semanticSearch", "/search/semantic", {
      query: {
        ...searchParams,
        createdAfter: Schema.optional(Schema.Date),
        createdBefore: Schema.optional(Schema.Date),
        minScore: defaulted(Schema.Finite, 0.3),
      },
      success: SearchHits,
      error: taggedErrorBodyAt(500),
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
