import { memo } from "react"
import { AttachmentChip } from "#design-system/content/attachment-chip.tsx"
import { MarkdownText } from "#design-system/markdown/markdown-text.tsx"
import { cn } from "#design-system/styles/cn.ts"
import type { DisplayMessage } from "#web/threads/messages/display-message.ts"
import { REPLY_WIDTH } from "../message-classes.ts"

const IMAGE_FILE = /\.(png|jpe?g|webp|gif)$/i

/** Three fifths of the column, and more of a narrow one. */
const USER_WIDTH = "max-w-[max(60%,min(85%,18rem))]"

interface MessageBubbleProps {
  readonly role: "user" | "assistant"
  readonly content: string
  readonly modality?: DisplayMessage["modality"]
  readonly attachments?: DisplayMessage["attachments"] | undefined
  readonly className?: string | undefined
}

export const MessageBubble = memo(function MessageBubble(props: MessageBubbleProps) {
  const { attachments, className, content, modality = "text", role } = props
  if (role === "assistant") {
    return (
      <div data-role={role} className={className}>
        <MarkdownText text={content} className={REPLY_WIDTH} />
      </div>
    )
  }

  const isSpoken = modality === "voice"
  return (
    <div data-role={role} className={cn("flex flex-col items-end gap-2", className)}>
      {attachments && attachments.length > 0 && (
        <div className={cn("flex flex-wrap justify-end gap-2", USER_WIDTH)}>
          {attachments.map(({ contentRecordId, filename }) => (
            <AttachmentChip
              key={contentRecordId}
              label={filename}
              title={filename}
              icon={IMAGE_FILE.test(filename) ? "ph:image" : "ph:file-text"}
            />
          ))}
        </div>
      )}
      {content.trim() !== "" && (
        <p
          className={cn(
            "rounded-large bg-plate px-4 py-2.5 type-body wrap-anywhere whitespace-pre-wrap [unicode-bidi:plaintext]",
            USER_WIDTH,
            isSpoken && "italic",
          )}
        >
          {isSpoken ? `“${content}”` : content}
        </p>
      )}
    </div>
  )
})
