import { useRef } from "react"
import type { QuestionSequenceAction } from "#web/api/actions/action-records.ts"
import type { MessageAttachmentInput } from "#web/api/threads/message-input.ts"
import { useStableHandlers } from "#web/base/use-stable-handlers.ts"
import { trackQuestionSequenceAbandoned } from "#web/conversation/cards/question-sequence.ts"
import type { ComposerAttachment } from "#web/conversation/composer/attachments/composer-attachment.ts"
import { useDocumentAttachments } from "#web/conversation/composer/attachments/use-document-attachments.ts"
import type { ThreadConversation } from "#web/conversation/engine/use-thread-conversation.ts"
import type { ThreadCall } from "../call/thread-call.ts"

export interface ThreadSendingOptions {
  readonly workspaceId: string | null
  readonly conversation: Pick<ThreadConversation, "handleSend">
  readonly call: Pick<ThreadCall, "recordPracticeAction">
  /** The assistant's open questions. */
  readonly sequence: QuestionSequenceAction | null
  readonly onUploadComplete?: (() => void) | undefined
}

/** The files of a thread's next message, and how the message is sent with them. */
export const useThreadSending = (options: ThreadSendingOptions) => {
  const { call, conversation, onUploadComplete, sequence, workspaceId } = options
  const { attachments, putBack, removeFile, selectFile } = useDocumentAttachments(workspaceId, onUploadComplete)
  /** By the text of their message. */
  const sentFiles = useRef(new Map<string, ReadonlyArray<ComposerAttachment>>())
  const { onTextReturned, send } = useStableHandlers({
    /** Answers whether the message was sent. */
    send: (content: string, files: ReadonlyArray<MessageAttachmentInput> = []): boolean => {
      if (!conversation.handleSend(content, "text", files)) return false
      if (sequence) trackQuestionSequenceAbandoned(sequence)
      call.recordPracticeAction("asked")
      const sent = files.length > 0 ? attachments : []
      sentFiles.current.set(content, sent)
      // Not all: a failed message, whose place this one takes, has just brought its own files back.
      for (const { id } of sent) removeFile(id)
      return true
    },
    onTextReturned: (text: string): void => {
      putBack(sentFiles.current.get(text) ?? [])
      sentFiles.current.delete(text)
    },
  })
  return { attachments, removeFile, selectFile, send, onTextReturned }
}
