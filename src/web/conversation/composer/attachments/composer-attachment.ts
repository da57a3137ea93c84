import { Schema } from "effect"
import type { MessageAttachmentInput } from "#web/api/threads/message-input.ts"

export const ComposerAttachment = Schema.Struct({
  id: Schema.String,
  filename: Schema.String,
  status: Schema.Literals(["uploading", "ready", "error"]),
  error: Schema.NullOr(Schema.String),
  /** Null until ready, as is `extractedText`. */
  contentRecordId: Schema.NullOr(Schema.String),
  extractedText: Schema.NullOr(Schema.String),
})
export type ComposerAttachment = typeof ComposerAttachment.Type

let attachmentCount = 0

export const nextAttachmentId = (): string => `chat-attach-${++attachmentCount}-${Date.now()}`

/** Of a message that comes back. */
export const sentAttachments = (files: ReadonlyArray<MessageAttachmentInput>): ReadonlyArray<ComposerAttachment> =>
  files.map((file) => ({ ...file, id: nextAttachmentId(), status: "ready", error: null }))

export const readyAttachments = (all: ReadonlyArray<ComposerAttachment>): ReadonlyArray<MessageAttachmentInput> =>
  all.flatMap(({ contentRecordId, extractedText, filename, status }) =>
    status === "ready" && contentRecordId !== null && extractedText !== null
      ? [{ contentRecordId, filename, extractedText }]
      : [],
  )
