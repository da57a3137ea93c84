/*
 * Defines the records, filters and errors for stored content, its text and the full-text search
 * over it. A ContentRecord describes a piece of content without its text, while TextEntry,
 * TextContent and FullTextIndexEntry carry the text itself. Small groups of fields are declared
 * once as plain objects and spread into the structs, so an edit to a group reaches each struct
 * that spreads it. The two search result schemas are the shared ones under local names.
 */
import { Schema } from "effect"
import { defaulted, NullableText, nullWhenAbsent } from "#contract/common/field-kinds.ts"
import { ContentRecordId, OrganizationId, ThreadId, UserId, WorkspaceId } from "#contract/common/identifiers.ts"
import { internalError } from "../../common/api-error.ts"
import { listUpTo, wholeNumberBetween } from "../../common/fields.ts"
import { boundedPage } from "../../common/pages.ts"
import { ContentKind, ContentMimeType, ContentStatus, DeclaredFormat, SourceType } from "../../content/content-kinds.ts"
import { FullTextMatchMode, SearchHit, SearchHits } from "../../content/search.ts"

// The backend's own records of content and its text. No endpoint carries them.

const THREAD_FILTER_MAX = 200

/**
 * Both ids are required keys that accept null, so a scope can name a workspace, a thread, both or
 * neither. An absent key fails to decode.
 */
export const ContentScope = Schema.Struct({
  workspaceId: Schema.NullOr(WorkspaceId),
  threadId: Schema.NullOr(ThreadId),
})
export type ContentScope = typeof ContentScope.Type

const owner = { organizationId: OrganizationId, userId: UserId }
const format = { contentKind: ContentKind, mimeType: ContentMimeType }
/**
 * A filter that is not wanted has to be passed as null, since leaving out one of these keys fails
 * to decode.
 */
const filters = {
  contentKind: Schema.NullOr(ContentKind),
  mimeType: Schema.NullOr(ContentMimeType),
  ...ContentScope.fields,
}

export const ContentRecord = Schema.Struct({
  id: ContentRecordId,
  ...owner,
  ...format,
  ...ContentScope.fields,
  status: ContentStatus,
  deletedAt: nullWhenAbsent(Schema.Date),
  createdAt: Schema.Date,
  updatedAt: Schema.Date,
})
export type ContentRecord = typeof ContentRecord.Type

/**
 * The id may be null on a new record, but not on a ContentRecord. The organization is not a field
 * here either, so whoever stores the record has to supply it separately.
 */
export const NewContentRecord = Schema.Struct({
  id: Schema.NullOr(ContentRecordId),
  userId: UserId,
  ...format,
  ...ContentScope.fields,
  status: ContentStatus,
})
export type NewContentRecord = typeof NewContentRecord.Type

/**
 * A single threadId and a list of threadIds can both be set, and this schema does not rank them.
 * THREAD_FILTER_MAX caps the list, so a caller with 250 threads has to split the query.
 */
export const RegistryFilters = Schema.Struct({
  ...filters,
  threadIds: nullWhenAbsent(listUpTo(THREAD_FILTER_MAX, ThreadId)),
  status: Schema.NullOr(ContentStatus),
  ...boundedPage,
})
export type RegistryFilters = typeof RegistryFilters.Type

export const SourceRef = Schema.Struct({
  type: SourceType,
  /** The id or the URL of the source. */
  ref: Schema.String,
  label: NullableText,
  meetingTitle: nullWhenAbsent(Schema.String),
  meetingStartedAt: nullWhenAbsent(Schema.Date),
})
export type SourceRef = typeof SourceRef.Type

/**
 * The workspace and thread are nullable plain text here, not the branded ids of ContentScope. Code
 * that moves values from a text to a content record has to convert them to satisfy the types.
 */
const text = {
  id: Schema.String,
  text: Schema.String,
  ...owner,
  ...format,
  workspaceId: NullableText,
  threadId: NullableText,
}

export const TextEntry = Schema.Struct({
  ...text,
  sourceRef: SourceRef,
  indexable: defaulted(Schema.Boolean, true),
  declaredFormat: nullWhenAbsent(DeclaredFormat),
})
export type TextEntry = typeof TextEntry.Type

export const TextRef = Schema.Struct({
  id: Schema.String,
  sourceRef: SourceRef,
  declaredFormat: Schema.NullOr(DeclaredFormat),
  lastChangedAt: Schema.Date,
})
export type TextRef = typeof TextRef.Type

/**
 * Both spreads bring an id with the same schema, so their order makes no difference. The indexable
 * flag has no fallback here, unlike in TextEntry, so a stored text must state it.
 */
export const TextContent = Schema.Struct({
  ...text,
  ...TextRef.fields,
  indexable: Schema.Boolean,
  createdAt: Schema.Date,
  updatedAt: Schema.Date,
})
export type TextContent = typeof TextContent.Type

export const CallRecord = Schema.Struct({
  id: Schema.String,
  sourceRef: SourceRef,
  userId: UserId,
  ...ContentScope.fields,
  status: ContentStatus,
  deletedAt: Schema.NullOr(Schema.Date),
})
export type CallRecord = typeof CallRecord.Type

export const TextFilters = Schema.Struct({
  ...filters,
  sourceType: Schema.NullOr(SourceType),
  sourceRefRef: NullableText,
  ...boundedPage,
  excludeMemory: defaulted(Schema.Boolean, false),
  workspaceInclusive: defaulted(Schema.Boolean, false),
})
export type TextFilters = typeof TextFilters.Type

/**
 * Only the type of the source is kept, not its ref or label, so a caller that needs those has to
 * look up the text by its id.
 */
export const FullTextIndexEntry = Schema.Struct({ ...text, sourceType: SourceType })
export type FullTextIndexEntry = typeof FullTextIndexEntry.Type

/**
 * The organization is mandatory while the user may be null, so a query can leave out the user but
 * never the organization. The bounds given for topN are 1 and 100.
 */
export const FullTextQuery = Schema.Struct({
  query: Schema.String,
  matchMode: FullTextMatchMode,
  fuzzy: Schema.Boolean,
  organizationId: OrganizationId,
  userId: Schema.NullOr(UserId),
  ...filters,
  sourceType: Schema.NullOr(SourceType),
  topN: wholeNumberBetween(1, 100),
})
export type FullTextQuery = typeof FullTextQuery.Type

export const FullTextResultItem = SearchHit
export type FullTextResultItem = typeof FullTextResultItem.Type

export const FullTextSearchResult = SearchHits
export type FullTextSearchResult = typeof FullTextSearchResult.Type

export class RecordNotFound extends internalError<RecordNotFound>()("RecordNotFound") {}

export class RecordBusy extends internalError<RecordBusy>()("RecordBusy") {}

export class RecordUnavailable extends internalError<RecordUnavailable>()("RecordUnavailable") {}

export class RegistryFull extends internalError<RegistryFull>()("RegistryFull") {}

export class InvalidContentScope extends internalError<InvalidContentScope>()("InvalidContentScope") {}

export class IngestFailed extends internalError<IngestFailed>()("IngestFailed") {}

export class TextNotFound extends internalError<TextNotFound>()("TextNotFound") {}

export class TextChanged extends internalError<TextChanged>()("TextChanged") {}

export class TextRetrievalFailed extends internalError<TextRetrievalFailed>()("TextRetrievalFailed") {}

export class IndexFailed extends internalError<IndexFailed>()("IndexFailed") {}

/**
 * The research domain exports an error of the same name that is built with an HTTP status, so
 * check which module an import comes from before handling it.
 */
export class SearchFailed extends internalError<SearchFailed>()("SearchFailed") {}
