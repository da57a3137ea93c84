/*
 * Defines the records with which the backend reads, lists and edits artifacts, and the reasons for
 * which an edit is refused. The full view and the two summaries are built from shared groups of
 * fields, so a change to a group reaches each record that spreads it. Only the full view carries
 * the text. An edit ends either in an outcome with the body's hash or in a single error that wraps
 * a tagged reason.
 */
import { Schema } from "effect"
import { NullableText, nullWhenAbsent } from "#contract/common/field-kinds.ts"
import { ContentRecordId, ThreadId, WorkspaceId } from "#contract/common/identifiers.ts"
import { internalError } from "../../common/api-error.ts"
import { boundedPage } from "../../common/pages.ts"
import { ContentScope, SourceRef } from "./content-domain.ts"
import { ContentKind, ContentMimeType, ContentStatus, DeclaredFormat, SourceType } from "../../content/content-kinds.ts"

// The backend's own records of artifacts. No endpoint carries them.

export const BodyHash = Schema.String.pipe(Schema.brand("BodyHash"))
export type BodyHash = typeof BodyHash.Type

const artifact = { id: ContentRecordId, kind: ContentKind, createdAt: Schema.Date }
/**
 * Spread into the view and the thread-independent summary, but not into WorkspaceArtifactSummary,
 * which therefore has no status or scope.
 */
const standing = {
  ...ContentScope.fields,
  status: ContentStatus,
  declaredFormat: Schema.NullOr(DeclaredFormat),
  lastChangedAt: Schema.Date,
}

export const ArtifactView = Schema.Struct({
  ...artifact,
  ...standing,
  mimeType: ContentMimeType,
  text: Schema.String,
  sourceRef: SourceRef,
  name: NullableText,
})
export type ArtifactView = typeof ArtifactView.Type

export const ArtifactSummary = Schema.Struct({
  ...artifact,
  ...standing,
  label: NullableText,
  sourceType: SourceType,
  sourceId: NullableText,
})
export type ArtifactSummary = typeof ArtifactSummary.Type

export const WorkspaceArtifactSummary = Schema.Struct({
  ...artifact,
  label: NullableText,
  sourceType: SourceType,
  originThreadId: Schema.NullOr(ThreadId),
  originThreadTitle: NullableText,
})
export type WorkspaceArtifactSummary = typeof WorkspaceArtifactSummary.Type

/**
 * The state field tells the two cases apart. A deleted artifact keeps only what a card needs, and
 * its label must be a string, although a live summary's label may be null.
 */
export const ArtifactCardState = Schema.Union([
  Schema.Struct({ state: Schema.Literal("live"), summary: ArtifactSummary }),
  Schema.Struct({
    state: Schema.Literal("deleted"),
    id: ContentRecordId,
    label: Schema.String,
    deletedAt: Schema.Date,
  }),
])
export type ArtifactCardState = typeof ArtifactCardState.Type

/**
 * There is no tag here: code has to look at which key is present to tell a thread from a
 * workspace.
 */
export const ArtifactScope = Schema.Union([
  Schema.Struct({ threadId: ThreadId }),
  Schema.Struct({ workspaceId: WorkspaceId }),
])
export type ArtifactScope = typeof ArtifactScope.Type

/**
 * acceptedSourceTypes takes plain strings rather than SourceType, so a value outside that set
 * passes decoding.
 */
export const ArtifactFilters = Schema.Struct({
  scope: ArtifactScope,
  kind: Schema.NullOr(ContentKind),
  ...boundedPage,
  acceptedSourceTypes: nullWhenAbsent(Schema.Array(Schema.String)),
})
export type ArtifactFilters = typeof ArtifactFilters.Type

/** The outcome of the assistant's edit of an artifact's body. */
export const ArtifactContentOutcome = Schema.Struct({
  artifactId: ContentRecordId,
  changed: Schema.Boolean,
  editsApplied: Schema.Finite,
  replacements: Schema.Finite,
  hash: BodyHash,
})
export type ArtifactContentOutcome = typeof ArtifactContentOutcome.Type

/**
 * Each key becomes the _tag of its case, so renaming one changes the encoded value as well. Cases
 * with an empty object carry nothing but the tag.
 */
export const ArtifactEditRejectionReason = Schema.TaggedUnion({
  NotEditable: {},
  EditMismatch: {
    position: Schema.Finite,
    total: Schema.Finite,
    expected: Schema.Finite,
    actual: Schema.Finite,
    actualInOriginal: Schema.Finite,
  },
  InvalidEdit: { position: Schema.NullOr(Schema.Finite), message: Schema.String },
  TooLarge: { byteSize: Schema.Finite, limit: Schema.Finite },
  ChangedSinceRead: {},
})
export type ArtifactEditRejectionReason = typeof ArtifactEditRejectionReason.Type

/**
 * Callers catch this one error and then branch on reason._tag, so a new reason needs no new error
 * class.
 */
export class ArtifactEditRejected extends Schema.TaggedError<ArtifactEditRejected>()("ArtifactEditRejected", {
  reason: ArtifactEditRejectionReason,
}) {}

export class ArtifactNotReady extends internalError<ArtifactNotReady>()("ArtifactNotReady") {}
