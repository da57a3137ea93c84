import { Schema } from "effect"
import { ContentRecordId } from "#contract/common/identifiers.ts"
import { ACCEPT_SOURCE_TYPES } from "#web/base/source-types.ts"

/** The id of a content record, where the backend accepts only a UUID. */
export const ContentRecordUuid = ContentRecordId.check(Schema.isUUID())

export const ContentKind = Schema.Literals([
  "document",
  "compound",
  "transcript",
  "media",
  "structured",
  "memory_fact",
  "memory_candidate",
])
export type ContentKind = typeof ContentKind.Type

export const ContentMimeType = Schema.Literals([
  "text/plain",
  "text/markdown",
  "text/vtt",
  "text/html",
  "application/msword",
  "application/vnd.openxmlformats-officedocument.wordprocessingml.document",
  "image/png",
  "image/jpeg",
  "image/gif",
  "image/webp",
  "image/svg+xml",
  "application/pdf",
  "application/json",
  "video/mp4",
  "audio/mpeg",
])
export type ContentMimeType = typeof ContentMimeType.Type

export const ContentStatus = Schema.Literals(["pending", "ready", "failed", "archived", "superseded"])
export type ContentStatus = typeof ContentStatus.Type

export const SourceType = Schema.Literals(ACCEPT_SOURCE_TYPES)
export type SourceType = typeof SourceType.Type

/**
 * A source type in a response that is limited to the types that the client declared. An unknown one is passed on
 * unchanged.
 */
export const ClientDeclaredSourceType = Schema.Union([
  Schema.Literals(SourceType.literals.filter((type) => type !== "artifact")),
  Schema.String.annotate({ "tavrel/ClientDeclared": true }),
])
export type ClientDeclaredSourceType = typeof ClientDeclaredSourceType.Type

export const DeclaredFormat = Schema.Literals(["pdf", "markdown", "html", "code"])
export type DeclaredFormat = typeof DeclaredFormat.Type
