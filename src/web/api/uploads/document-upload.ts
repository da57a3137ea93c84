import { Schema, SchemaGetter } from "effect"
import { UuidText } from "#contract/common/field-kinds.ts"
import { firstPageByDefault, NumberedPage } from "../common/pages.ts"
import { supportedFileTypes } from "./file-types.ts"

export const UploadMimeType = Schema.Literals(supportedFileTypes(true).map(({ mimeType }) => mimeType))
export type UploadMimeType = typeof UploadMimeType.Type

const isByteList = (value: unknown): value is ReadonlyArray<number> =>
  Array.isArray(value) && value.every((byte) => Number.isInteger(byte) && byte >= 0 && byte <= 255)

/** A file is sent as a JSON list of up to ten million numbers: too many to decode one by one with a schema. */
const FileBytes = Schema.declare(isByteList, { expected: "a list of bytes", toCodecJson: () => undefined }).pipe(
  Schema.decodeTo(Schema.Uint8Array, {
    decode: SchemaGetter.transform((list) => new Uint8Array(list)),
    encode: SchemaGetter.transform((bytes) => Array.from(bytes)),
  }),
)

export const DocumentUploadRequest = Schema.Struct({
  file: FileBytes,
  filename: Schema.String,
  mimeType: UploadMimeType,
  workspaceId: Schema.optionalKey(Schema.String),
})
export type DocumentUploadRequest = typeof DocumentUploadRequest.Type

export const UploadedDocument = Schema.Struct({
  contentRecordId: Schema.String,
  organizationId: Schema.String,
  userId: Schema.String,
  originalFilename: Schema.String,
  byteSize: Schema.Finite,
  uploadedAt: Schema.String,
})
export type UploadedDocument = typeof UploadedDocument.Type

export const DocumentUploadResult = Schema.Struct({
  ...UploadedDocument.fields,
  /** For an image, its description. */
  extractedText: Schema.String,
})
export type DocumentUploadResult = typeof DocumentUploadResult.Type

export const DocumentListQuery = Schema.Struct({ workspaceId: Schema.optional(UuidText), ...firstPageByDefault })
export type DocumentListQuery = typeof DocumentListQuery.Type

export const DocumentList = NumberedPage(UploadedDocument)
export type DocumentList = typeof DocumentList.Type
