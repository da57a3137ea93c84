import { Schema } from "effect"
import { ContentRecordId } from "#contract/common/identifiers.ts"
import { ACCEPT_SOURCE_TYPES } from "#web/base/source-types.ts"

/** A content record's id where only a UUID will do. */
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

/** A source type in an answer that follows what the client declared it can show. One it doesn't know passes unchanged. */
export const ClientDeclaredSourceType = Schema.Union([
  Schema.Literals(SourceType.literals.filter((type) => type !== "artifact")),
  Schema.String.annotate({ "tavrel/ClientDeclared": true }),
])
export type ClientDeclaredSourceType = typeof ClientDeclaredSourceType.Type

export const DeclaredFormat = Schema.Literals(["pdf", "markdown", "html", "code"])
export type DeclaredFormat = typeof DeclaredFormat.Type
