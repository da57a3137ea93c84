import { Schema } from "effect"
import { NullableText, textUpTo } from "#contract/common/field-kinds.ts"
import { Modality } from "../common/modality.ts"
import { MAX_MESSAGE_LENGTH } from "./message-length.ts"

export const MessageContent = textUpTo(MAX_MESSAGE_LENGTH)

export const MAX_ATTACHMENT_TEXT_LENGTH = 200_000

export const MessageAttachmentInput = Schema.Struct({
  contentRecordId: textUpTo(100),
  filename: textUpTo(255),
  extractedText: textUpTo(MAX_ATTACHMENT_TEXT_LENGTH),
})
export type MessageAttachmentInput = typeof MessageAttachmentInput.Type

/** Options that can be sent with a user's message, whether it opens a thread or continues one. */
export const turnOptions = {
  modality: Schema.optionalKey(Modality),
  workspaceId: Schema.optionalKey(NullableText),
  attachments: Schema.optionalKey(Schema.NullOr(Schema.Array(MessageAttachmentInput))),
  userTimezone: Schema.optionalKey(textUpTo(64)),
  userLocale: Schema.optionalKey(textUpTo(35)),
}
