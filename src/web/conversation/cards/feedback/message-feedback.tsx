import { FeedbackBar } from "./feedback-bar.tsx"
import { useCopyMessage } from "./use-copy-message.ts"
import { useMessageFeedback } from "./use-message-feedback.ts"

interface MessageFeedbackProps {
  readonly messageId: string
  readonly threadId: string
  readonly content: string
  /** Otherwise it shows while the enclosing `group/message` is hovered or holds the focus. */
  readonly alwaysVisible?: boolean | undefined
}

/** Copy and thumbs, under a finished reply. */
export const MessageFeedback = ({ messageId, threadId, content, alwaysVisible = false }: MessageFeedbackProps) => {
  const { isSubmitting, rating, submitFeedback } = useMessageFeedback(messageId, threadId)
  return (
    <FeedbackBar
      {...useCopyMessage(content, messageId, threadId)}
      rating={rating}
      submitFeedback={submitFeedback}
      ratingDisabled={isSubmitting}
      alwaysVisible={alwaysVisible}
    />
  )
}
