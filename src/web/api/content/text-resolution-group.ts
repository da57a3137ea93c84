/*
 * Declares two authorized GET endpoints for text entries: a lookup by id and a filtered list in
 * numbered pages. Both carry the same entry schema, text and source reference included, so a list
 * already holds the full entries.
 */
import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { UuidText } from "#contract/common/field-kinds.ts"
import { Authorization } from "../common/authorization.ts"
import { firstPageByDefault, NumberedPage } from "../common/pages.ts"
import { taggedErrorBodyAt } from "../common/tagged-error-body.ts"
import { SourceType } from "./content-kinds.ts"
import { contentFilters, TextEntryWire } from "./content-wire.ts"

/**
 * Only the lookup declares a 404; a list without matches has no error of its own.
 */
export class TextResolutionGroup extends HttpApiGroup.make("textResolution")
  .add(
    HttpApiEndpoint.get("getTextById", "/text/:id", {
      params: { id: UuidText },
      success: TextEntryWire,
      error: taggedErrorBodyAt(404),
    }),
    HttpApiEndpoint.get("listText", "/text", {
      query: { ...contentFilters, sourceType: Schema.optional(SourceType), ...firstPageByDefault },
      success: NumberedPage(TextEntryWire),
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
