/*
 * Draws a copy button and two thumbs from props alone, holding no state of its own. The caller
 * supplies the rating and the copied flag and gets clicks back through the two callbacks, so a
 * thumb looks pressed once the caller passes the new rating.
 */
import type { Ref } from "react"
import { cn } from "#design-system/styles/cn.ts"
import type { FeedbackRating } from "#web/api/feedback/feedback.ts"
import { CardIconButton } from "#web/companion/guidance/card-icon-button.tsx"
import { CopyMessageButton } from "#web/companion/guidance/copy-message-button.tsx"

/** Hides a control until its message, which carries `group/message`, is hovered or holds the focus. */
const SHOWN_WITH_MESSAGE =
  "opacity-0 transition-opacity group-focus-within/message:opacity-100 group-hover/message:opacity-100 focus-within:opacity-100 pointer-coarse:opacity-100"

/**
 * The value in "of" is the React key, the rating compared for the pressed look and the rating
 * submitted, so it must stay a valid FeedbackRating.
 */
const THUMBS = [
  { of: "positive", label: "Thumbs up", tooltip: "Good response", icon: "ph:thumbs-up", filled: "ph:thumbs-up-fill" },
  {
    of: "negative",
    label: "Thumbs down",
    tooltip: "Bad response",
    icon: "ph:thumbs-down",
    filled: "ph:thumbs-down-fill",
  },
] as const

interface FeedbackBarProps {
  readonly ref?: Ref<HTMLDivElement>
  /**
   * Null leaves both thumbs unpressed.
   */
  readonly rating: FeedbackRating | null
  /**
   * Also called for the thumb that is already pressed, with the same rating.
   */
  readonly submitFeedback: (rating: FeedbackRating) => void
  /**
   * Affects the thumbs; copying stays possible while a rating is being saved.
   */
  readonly ratingDisabled?: boolean | undefined
  readonly isCopied: boolean
  readonly copyToClipboard: () => void
  readonly alwaysVisible?: boolean | undefined
}

export const FeedbackBar = (props: FeedbackBarProps) => {
  const { alwaysVisible, copyToClipboard, isCopied, rating, ratingDisabled, ref, submitFeedback } = props
  return (
    <div ref={ref} className={cn("-ml-1.5 flex items-center", !alwaysVisible && SHOWN_WITH_MESSAGE)}>
      <CopyMessageButton isCopied={isCopied} onCopy={copyToClipboard} tooltipSide="bottom" />
      {THUMBS.map(({ filled, icon, label, of, tooltip }) => (
        <CardIconButton
          key={of}
          icon={rating === of ? filled : icon}
          tooltip={tooltip}
          tooltipSide="bottom"
          aria-label={label}
          aria-pressed={rating === of}
          disabled={ratingDisabled}
          onClick={() => submitFeedback(of)}
        />
      ))}
    </div>
  )
}
