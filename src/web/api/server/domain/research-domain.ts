/*
 * Describes a research run from its query through the pages found and read to a summary with
 * sources. SearchResult is a hit, ExtractedWebContent is the text of a page, and ResearchSource is
 * what the ResearchResult cites. The errors carry HTTP statuses, and URLNotAccessible also says
 * why a page could not be used.
 */
import { Schema } from "effect"
import { defaulted, NullableText } from "#contract/common/field-kinds.ts"
import { apiError } from "../../common/api-error.ts"
import { wholeNumberBetween } from "../../common/fields.ts"

export const ResearchQuery = Schema.Struct({
  query: Schema.String,
  maxSources: defaulted(wholeNumberBetween(1, 20), 5),
  scope: Schema.Literals(["company", "competitor", "topic", "general"]),
})
export type ResearchQuery = typeof ResearchQuery.Type

export const ExtractedWebContent = Schema.Struct({ text: Schema.String, title: NullableText, sourceUrl: Schema.String })
export type ExtractedWebContent = typeof ExtractedWebContent.Type

export const ResearchSource = Schema.Struct({ url: Schema.String, title: NullableText, excerpt: Schema.String })
export type ResearchSource = typeof ResearchSource.Type

export const ResearchResult = Schema.Struct({
  summary: Schema.String,
  sources: Schema.Array(ResearchSource),
  query: Schema.String,
})
export type ResearchResult = typeof ResearchResult.Type

/**
 * A hit must have a title, while an extracted page or a cited source may have null there.
 */
export const SearchResult = Schema.Struct({ url: Schema.String, title: Schema.String, snippet: Schema.String })
export type SearchResult = typeof SearchResult.Type

const SignInEvidence = Schema.Union([
  Schema.TaggedStruct("KnownSignInHost", { connector: NullableText }),
  Schema.TaggedStruct("SignInStatus", { status: Schema.Finite }),
])

/**
 * The error has fields of its own, so it is declared in full with its status of 422. The signIn
 * evidence is optional for each reason, so a handler can't count on it even for login_required.
 */
export class URLNotAccessible extends Schema.TaggedError<URLNotAccessible>()(
  "URLNotAccessible",
  {
    message: Schema.String,
    reason: Schema.Literals(["unreachable", "empty_content", "login_required", "unsupported_content"]),
    signIn: Schema.optionalKey(SignInEvidence),
  },
  { httpApiStatus: 422 },
) {}

export class ProcessingFailed extends apiError<ProcessingFailed>()("ProcessingFailed", 500) {}

export class ResearchFailed extends apiError<ResearchFailed>()("ResearchFailed", 500) {}

export class SearchFailed extends apiError<SearchFailed>()("SearchFailed", 500) {}
