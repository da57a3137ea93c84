/*
 * Declares the schemas for an upload from the received bytes to the stored record, and the errors
 * that can stop it. An uploaded file holds its content in memory; the record keeps the object's
 * key instead, and the result pairs that record with the extracted text.
 */
import { Schema } from "effect"
import { ContentRecordId, OrganizationId, UserId, WorkspaceId } from "#contract/common/identifiers.ts"
import { internalError } from "../../common/api-error.ts"
import { boundedPage } from "../../common/pages.ts"
import { UploadMimeType } from "../../uploads/document-upload.ts"

// The backend's own records of uploads. No endpoint carries them.

export const UploadedFile = Schema.Struct({
  content: Schema.Uint8Array,
  originalFilename: Schema.String,
  mimeType: UploadMimeType,
  byteSize: Schema.Finite,
})
export type UploadedFile = typeof UploadedFile.Type

/**
 * `byteSize` is stored beside the key, so a listing can show it without fetching the object.
 */
export const UploadRecord = Schema.Struct({
  contentRecordId: ContentRecordId,
  organizationId: OrganizationId,
  userId: UserId,
  originalFilename: Schema.String,
  byteSize: Schema.Finite,
  /** The file's key in the object store. */
  s3Key: Schema.String,
  uploadedAt: Schema.Date,
})
export type UploadRecord = typeof UploadRecord.Type

export const UploadFilters = Schema.Struct({ workspaceId: Schema.NullOr(WorkspaceId), ...boundedPage })
export type UploadFilters = typeof UploadFilters.Type

/**
 * `extractedText` has no null case, so a file that yields no text needs an empty string.
 */
export const UploadResult = Schema.Struct({ record: UploadRecord, extractedText: Schema.String })
export type UploadResult = typeof UploadResult.Type

/**
 * The errors from here down differ by tag, which lets a handler catch one of them without
 * inspecting a message.
 */
export class ValidationError extends internalError<ValidationError>()("ValidationError") {}

export class StorageError extends internalError<StorageError>()("StorageError") {}

export class FileNotFound extends internalError<FileNotFound>()("FileNotFound") {}

export class RegistrationError extends internalError<RegistrationError>()("RegistrationError") {}

export class ImageDescriptionFailed extends internalError<ImageDescriptionFailed>()("ImageDescriptionFailed") {}

export class UploadNotFound extends internalError<UploadNotFound>()("UploadNotFound") {}
