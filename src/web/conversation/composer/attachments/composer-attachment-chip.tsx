import { AttachmentChip } from "#design-system/content/attachment-chip.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { extensionOf } from "#web/api/uploads/file-checks.ts"
import { IMAGE_FILE_TYPES } from "#web/api/uploads/file-types.ts"
import type { ComposerAttachment } from "./composer-attachment.ts"

const IMAGE_EXTENSIONS = new Set<string>(IMAGE_FILE_TYPES.flatMap(({ extensions }) => extensions))

interface Props extends Pick<ComposerAttachment, "filename" | "status" | "error"> {
  readonly onRemove: (() => void) | undefined
  readonly disabled?: boolean
}

const noteOf = (status: Props["status"], error: string | null) => {
  if (status === "uploading") return "Uploading…"
  if (status === "ready") return <Icon icon="ph:check" width={14} aria-label="Ready" className="text-success" />
  return error && <span title={error}>— {error}</span>
}

export const ComposerAttachmentChip = ({ filename, status, error, onRemove, disabled }: Props) => (
  <AttachmentChip
    label={filename}
    icon={IMAGE_EXTENSIONS.has(extensionOf(filename)) ? "ph:image" : "ph:file-text"}
    status={status === "ready" ? "default" : status}
    note={noteOf(status, error)}
    onRemove={onRemove}
    disabled={disabled}
    keepFieldFocus
  />
)
