/*
 * Shows the streamed or finished answer to a quick action, with copy, rating and follow-up
 * controls. The state moves from a thinking card while there is no text, through a streaming card
 * that can be cancelled, to the finished text. Ratings and copying go through the same hooks as
 * the bar under ordinary replies, and a finished catch-up answer is reported as presented and as a
 * successful assist.
 */
import { useState } from "react"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { MarkdownText } from "#design-system/markdown/markdown-text.tsx"
import { ASSIST_SUCCEEDED_EVENT } from "#web/api/actions/action-events.ts"
import type { MeetingCompanionCardAction } from "#web/api/actions/action-records.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import type { PromptCardMeta } from "#web/companion/actions/use-on-call-actions.ts"
import { GuidanceCard, GuidanceThinkingCard } from "#web/companion/guidance/guidance-card.tsx"
import { CARD_WIDTH } from "../card-parts.tsx"
import { useCopyMessage } from "../feedback/use-copy-message.ts"
import { useMessageFeedback } from "../feedback/use-message-feedback.ts"
import { useReportOnce } from "../use-report-once.ts"
import { COMPANION_CARD_LABELS, companionMetaLine, splitQuotedLine } from "./prompt-card-lines.ts"

/**
 * The guidance card speaks of up and down, the API of positive and negative. The two maps must
 * stay exact inverses, or a saved rating would light the wrong thumb.
 */
const THUMB_OF = { positive: "up", negative: "down" } as const
const RATING_OF = { up: "positive", down: "negative" } as const

interface InCallPromptCardProps {
  readonly action: MeetingCompanionCardAction
  /** Markdown. */
  readonly content: string
  readonly timestamp?: Date | string | undefined
  readonly onDrillDown?: ((action: MeetingCompanionCardAction) => void) | undefined
  /**
   * Disables the follow-up button; the thumbs have their own lock while a rating is saved.
   */
  readonly disabled?: boolean | undefined
  readonly isStreaming?: boolean | undefined
  readonly onCancel?: (() => void) | undefined
  readonly promptCardMeta?: PromptCardMeta | undefined
  readonly messageId?: string | undefined
  readonly threadId?: string | undefined
}

/** The answer to a quick action during a call, such as "Catch me up". */
export const InCallPromptCard = (props: InCallPromptCardProps) => {
  const { action, content, isStreaming = false, messageId, onDrillDown, threadId } = props
  const { attemptId, cardKind, drillDownEnabled, sourceLine } = action
  // Kept from the first render, so the fallback time doesn't move each time streamed text arrives.
  const [firstDrawnAt] = useState(() => new Date())
  // No visibility is passed, so the default of true reads the stored rating at once. Without both
  // ids nothing is read, and votes are dropped.
  const { isSubmitting, rating, submitFeedback } = useMessageFeedback(messageId, threadId)
  const { copyToClipboard, isCopied } = useCopyMessage(content, messageId, threadId)

  const isBlank = content.trim() === ""
  // The key is null for other kinds and while text is missing or still streaming, so a partial
  // answer isn't counted as a success.
  useReportOnce("catch_up", cardKind === "catch_up" && !isBlank && !isStreaming ? attemptId : null, () => {
    const about = { assist_id: attemptId }
    getAnalytics().trackEvent("in_call_prompts.card_presented", about)
    getAnalytics().trackEvent(ASSIST_SUCCEEDED_EVENT, { ...about, assist_type: "quick_action", action: "catch_up" })
  })

  const eyebrow = COMPANION_CARD_LABELS[cardKind]
  // A blank answer that is already streaming skips this branch and gets the full card, which is
  // the one that takes onCancel.
  if (isBlank && !isStreaming) {
    return (
      // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- an output element may not hold a card
      <div role="status" aria-label={`${PRODUCT_NAME} is generating a response`} className={CARD_WIDTH}>
        <GuidanceThinkingCard eyebrow={eyebrow} />
      </div>
    )
  }
  return (
    <div className={CARD_WIDTH}>
      <GuidanceCard
        eyebrow={eyebrow}
        timestamp={props.timestamp ?? firstDrawnAt}
        metaLine={companionMetaLine(cardKind, props.promptCardMeta)}
        contextLine={sourceLine ? { ...splitQuotedLine(sourceLine), provenance: "quoted" } : undefined}
        copy={{ isCopied, onCopy: copyToClipboard }}
        feedback={{
          value: rating ? THUMB_OF[rating] : undefined,
          // A stored rating can be changed, but not withdrawn.
          onChange: (thumb) => thumb && submitFeedback(RATING_OF[thumb]),
          disabled: isSubmitting,
        }}
        onTellMeMore={drillDownEnabled && onDrillDown ? () => onDrillDown(action) : undefined}
        tellMeMoreDisabled={props.disabled}
        isStreaming={isStreaming}
        onCancel={props.onCancel}
      >
        <MarkdownText text={content} streaming={isStreaming} />
      </GuidanceCard>
    </div>
  )
}
