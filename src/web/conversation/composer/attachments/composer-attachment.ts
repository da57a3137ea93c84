import type { MessageAttachmentInput } from "#web/api/threads/message-input.ts"

export interface ComposerAttachment {
  readonly id: string
  readonly file: File
  readonly filename: string
  readonly status: "uploading" | "ready" | "error"
  readonly error: string | null
  /** Null until ready, as is `extractedText`. */
  readonly contentRecordId: string | null
  readonly extractedText: string | null
}

let attachmentCount = 0

export const nextAttachmentId = (): string => `chat-attach-${++attachmentCount}-${Date.now()}`

export const readyAttachments = (all: ReadonlyArray<ComposerAttachment>): ReadonlyArray<MessageAttachmentInput> =>
  all.flatMap(({ contentRecordId, extractedText, filename, status }) =>
    status === "ready" && contentRecordId !== null && extractedText !== null
      ? [{ contentRecordId, filename, extractedText }]
      : [],
  )
