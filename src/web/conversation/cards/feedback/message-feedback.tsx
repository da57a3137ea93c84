import { type RefObject, useEffect, useRef, useState } from "react"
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

/** Whether the bar's message was hovered, focused or clicked, which shows the bar. On a touch screen it always shows. */
const useWasShown = (bar: RefObject<HTMLElement | null>): boolean => {
  const [wasShown, setWasShown] = useState(() => matchMedia("(pointer: coarse)").matches)
  useEffect(() => {
    const message = bar.current?.closest('[class~="group/message"]')
    const listening = new AbortController()
    for (const event of ["pointerover", "focusin", "click"])
      message?.addEventListener(event, () => setWasShown(true), { signal: listening.signal })
    return () => listening.abort()
  }, [bar])
  return wasShown
}

/** Copy and thumbs, under a finished reply. */
export const MessageFeedback = ({ messageId, threadId, content, alwaysVisible = false }: MessageFeedbackProps) => {
  const bar = useRef<HTMLDivElement>(null)
  // A thread has many replies, and nobody looks at most of their ratings.
  const isVisible = useWasShown(bar) || alwaysVisible
  const { isSubmitting, rating, submitFeedback } = useMessageFeedback(messageId, threadId, isVisible)
  return (
    <FeedbackBar
      ref={bar}
      {...useCopyMessage(content, messageId, threadId)}
      rating={rating}
      submitFeedback={submitFeedback}
      ratingDisabled={isSubmitting}
      alwaysVisible={alwaysVisible}
    />
  )
}
