import { AttachmentChip } from "#design-system/content/attachment-chip.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { MAX_ATTACHMENT_TEXT_LENGTH } from "#web/api/threads/message-input.ts"
import { extensionOf } from "#web/api/uploads/file-checks.ts"
import { IMAGE_FILE_TYPES } from "#web/api/uploads/file-types.ts"
import type { ComposerAttachment } from "./composer-attachment.ts"

const IMAGE_EXTENSIONS = new Set<string>(IMAGE_FILE_TYPES.flatMap(({ extensions }) => extensions))

interface Props extends Pick<ComposerAttachment, "filename" | "status" | "error" | "extractedText"> {
  readonly onRemove: (() => void) | undefined
  readonly disabled?: boolean
}

/** The backend cuts some long texts itself. A cut that would split a surrogate pair is one unit shorter. */
const isCut = (text: string | null): boolean => text !== null && text.length >= MAX_ATTACHMENT_TEXT_LENGTH - 1

const noteOf = ({ error, extractedText, status }: Pick<Props, "error" | "extractedText" | "status">) => {
  if (status === "uploading") return "Uploading…"
  if (status === "error") return error && <span title={error}>— {error}</span>
  return (
    <span className="flex items-center gap-1.5">
      <Icon icon="ph:check" width={14} aria-label="Ready" className="text-success" />
      {isCut(extractedText) && <span>Only the beginning fits</span>}
    </span>
  )
}

export const ComposerAttachmentChip = ({ filename, onRemove, disabled, ...file }: Props) => (
  <AttachmentChip
    label={filename}
    icon={IMAGE_EXTENSIONS.has(extensionOf(filename)) ? "ph:image" : "ph:file-text"}
    status={file.status === "ready" ? "default" : file.status}
    note={noteOf(file)}
    onRemove={onRemove}
    disabled={disabled}
    keepFieldFocus
  />
)
