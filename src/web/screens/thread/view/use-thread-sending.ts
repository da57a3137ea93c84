import type { QuestionSequenceAction } from "#web/api/actions/action-records.ts"
import type { MessageAttachmentInput } from "#web/api/threads/message-input.ts"
import { useStableHandlers } from "#web/base/use-stable-handlers.ts"
import { trackQuestionSequenceAbandoned } from "#web/conversation/cards/question-sequence.ts"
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
  const { attachments, removeFile, selectFile } = useDocumentAttachments(workspaceId, onUploadComplete)
  const { send } = useStableHandlers({
    /** Answers whether the message was sent. */
    send: (content: string, files: ReadonlyArray<MessageAttachmentInput> = []): boolean => {
      if (!conversation.handleSend(content, "text", files)) return false
      if (sequence) trackQuestionSequenceAbandoned(sequence)
      call.recordPracticeAction("asked")
      if (files.length > 0) for (const { id } of attachments) removeFile(id)
      return true
    },
  })
  return { attachments, removeFile, selectFile, send }
}
