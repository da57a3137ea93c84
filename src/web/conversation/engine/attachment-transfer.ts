import { Option, Schema } from "effect"
import type { MessageAttachmentInput } from "#web/api/threads/message-input.ts"
import { MessageAttachment } from "#web/api/threads/message.ts"
import { storedValue } from "#web/base/storage/persisted-atom.ts"

export const AttachmentTransfer = Schema.Array(
  Schema.Struct({ ...MessageAttachment.fields, extractedText: Schema.String }),
)

/** A file's text is too long for a URL, so it reaches the thread's page through the tab's storage. */
export const attachmentTransfer = (transferId: string) =>
  storedValue({
    key: `attachment-transfer-${transferId}`,
    area: "session",
    schema: Schema.fromJsonString(AttachmentTransfer),
    perUser: true,
  })

const decodeListed = Schema.decodeUnknownOption(Schema.fromJsonString(Schema.Array(MessageAttachment)))

/** The files that the URL names. A list that doesn't decode names none. */
export const listedAttachments = (json: string | undefined): ReadonlyArray<MessageAttachment> =>
  Option.getOrElse(decodeListed(json), () => [])

/** The listed files with their transferred text; none when the transfer is missing. */
export const transferredAttachments = (
  listed: ReadonlyArray<MessageAttachment>,
  transferId: string,
): ReadonlyArray<MessageAttachmentInput> => {
  const transferred = attachmentTransfer(transferId).read()
  if (!transferred) return []
  const textOf = (id: string) => transferred.find((file) => file.contentRecordId === id)?.extractedText ?? ""
  return listed.map(({ contentRecordId, filename }) => ({
    contentRecordId,
    filename,
    extractedText: textOf(contentRecordId),
  }))
}
