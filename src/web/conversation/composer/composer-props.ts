import type { ReactNode } from "react"
import type { MessageAttachmentInput } from "#web/api/threads/message-input.ts"
import type { ComposerAttachment } from "./attachments/composer-attachment.ts"
import type { ComposerPrompt, ComposerStage } from "./prompts/composer-prompt.ts"

export interface MessageComposerProps {
  /**
   * The composer empties itself after the answer, unless that is false: then the message wasn't sent. The attachments are
   * the caller's to clear.
   */
  readonly onSend: (
    content: string,
    attachments?: ReadonlyArray<MessageAttachmentInput>,
  ) => boolean | void | Promise<boolean | void>
  /** Stops the reply that is being generated. */
  readonly onCancel: () => void
  readonly isGenerating: boolean
  /** A message is on its way. Its text stays in the composer, which the caller disables. */
  readonly isSending?: boolean | undefined
  readonly disabled?: boolean | undefined
  readonly className?: string | undefined
  readonly placeholder?: string | undefined
  /** Always two rows, and no limit to the text's height. */
  readonly stackedLayout?: boolean | undefined
  /** Placed right after the "+" menu. */
  readonly leadingSlot?: ReactNode

  readonly attachments?: ReadonlyArray<ComposerAttachment> | undefined
  /** Without it pasted images aren't taken. */
  readonly onFileSelect?: ((file: File) => void) | undefined
  readonly onFileRemove?: ((id: string) => void) | undefined
  /** In place of the built-in file picker. */
  readonly onFileAttachClick?: (() => void) | undefined

  /** Offers to connect the connector behind a pasted link. `threadId` is null for a thread that doesn't exist yet. */
  readonly connectOffers?: { readonly threadId: string | null } | undefined
  readonly takesCarriedSkill?: boolean | undefined
  readonly offersDictation?: boolean | undefined

  readonly stage?: ComposerStage | undefined
  /** Shown in the two-row layout. */
  readonly prompts?: ReadonlyArray<ComposerPrompt> | undefined
  /** The rest sit behind a button with their count. */
  readonly visiblePromptCount?: number | undefined
}
