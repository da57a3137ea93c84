/*
 * Declares two authorized GET endpoints that read content records: a filtered list in numbered
 * pages and a lookup by id. Both answer with the same record schema, so a client can handle a list
 * entry and a single record alike.
 */
import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { UuidText } from "#contract/common/field-kinds.ts"
import { Authorization } from "../common/authorization.ts"
import { firstPageByDefault, NumberedPage } from "../common/pages.ts"
import { taggedErrorBodyAt } from "../common/tagged-error-body.ts"
import { ContentStatus } from "./content-kinds.ts"
import { contentFilters, ContentRecordWire } from "./content-wire.ts"

/**
 * The middleware and the prefix come after `add`, because both apply to the endpoints that the
 * group already holds.
 */
export class ContentRegistryGroup extends HttpApiGroup.make("contentRegistry")
  .add(
    HttpApiEndpoint.get("listContent", "/content", {
      query: { ...contentFilters, status: Schema.optional(ContentStatus), ...firstPageByDefault },
      success: NumberedPage(ContentRecordWire),
    }),
    HttpApiEndpoint.get("getContentById", "/content/:id", {
      params: { id: UuidText },
      success: ContentRecordWire,
      error: taggedErrorBodyAt(404),
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
