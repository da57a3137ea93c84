import type { ReactNode } from "react"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { hasDisplayContent } from "#design-system/content/has-display-content.ts"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { CopyMessageButton, type CopyMessageButtonProps } from "./copy-message-button.tsx"
import { FeedbackThumbs, type ThumbsProps } from "./feedback-thumbs.tsx"
import { useRelativeTime } from "./use-relative-time.ts"

const CARD =
  "flex flex-col gap-3 rounded border border-border bg-card p-4 wrap-break-word text-card-foreground [animation-duration:200ms]"
const FOOTER = "-mx-1.5 -mt-1 -mb-2 flex items-center"

export const SuggestionEyebrow = ({
  eyebrow,
  trailing,
}: {
  readonly eyebrow: string
  readonly trailing?: ReactNode
}) => (
  <div className="flex items-center gap-3 whitespace-nowrap text-muted-foreground">
    <span className="type-compact-button">{eyebrow}</span>
    <span aria-hidden className="h-px flex-1 bg-border-subtle" />
    {hasDisplayContent(trailing) && <span className="type-micro tabular-nums">{trailing}</span>}
  </div>
)

/** What a piece of guidance answers. */
export interface ContextLine {
  readonly text: string
  readonly speaker?: string | null | undefined
  /** "quoted" for somebody's own words. */
  readonly provenance: string
}

const Context = ({ provenance, speaker, text }: ContextLine) => {
  const isQuoted = provenance === "quoted"
  return (
    <p
      className={cn(
        "border-l-2 border-border-strong pl-3 type-helper text-pretty text-muted-foreground",
        !isQuoted && "border-dashed",
      )}
    >
      {isQuoted && speaker && (
        <>
          <bdi className="type-button text-foreground">{speaker}</bdi>
          {" · "}
        </>
      )}
      <bdi>{isQuoted ? `“${text}”` : text}</bdi>
    </p>
  )
}

const TellMeMoreButton = ({ disabled, onClick }: { readonly disabled: boolean; readonly onClick: () => void }) => (
  <Button
    variant="ghost"
    size="sm"
    disabled={disabled}
    className="group/more gap-0 px-1.5 text-muted-foreground"
    onClick={() => onClick()}
  >
    <Icon icon="ph:chat-circle" />
    <span className="max-w-0 overflow-hidden opacity-0 transition-[max-width,opacity,padding] group-hover/more:max-w-28 group-hover/more:pl-2 group-hover/more:opacity-100 group-focus-visible/more:max-w-28 group-focus-visible/more:pl-2 group-focus-visible/more:opacity-100">
      Tell me more
    </span>
  </Button>
)

export interface GuidanceCardProps {
  readonly eyebrow: string
  readonly timestamp: Date | string
  readonly children?: ReactNode
  readonly contextLine?: ContextLine | undefined
  readonly metaLine?: string | undefined
  readonly feedback?: ThumbsProps | undefined
  readonly copy?: CopyMessageButtonProps | undefined
  readonly onTellMeMore?: (() => void) | undefined
  readonly tellMeMoreDisabled?: boolean | undefined
  readonly isStreaming?: boolean | undefined
  readonly onCancel?: (() => void) | undefined
}

const StreamingFooter = ({ onCancel }: GuidanceCardProps) =>
  onCancel && (
    <div className={FOOTER}>
      <Button
        variant="ghost"
        size="sm"
        aria-label="Stop generating"
        className="px-1.5 text-muted-foreground"
        onClick={() => onCancel()}
      >
        <Icon icon="ph:stop-circle" />
        Stop
      </Button>
    </div>
  )

const FinishedFooter = ({ copy, feedback, onTellMeMore, tellMeMoreDisabled = false }: GuidanceCardProps) =>
  (onTellMeMore || copy || feedback) && (
    <div className={FOOTER}>
      {onTellMeMore && <TellMeMoreButton disabled={tellMeMoreDisabled} onClick={onTellMeMore} />}
      <div className="ml-auto flex items-center">
        {copy && <CopyMessageButton {...copy} />}
        {feedback && <FeedbackThumbs {...feedback} />}
      </div>
    </div>
  )

/** The frame of every piece of guidance during a call. */
export const GuidanceCard = (props: GuidanceCardProps) => {
  const { children, contextLine, eyebrow, isStreaming = false, metaLine, timestamp } = props
  return (
    <div
      className={cn("animate-fade-rise", CARD)}
      {...(isStreaming && {
        role: "status",
        "aria-busy": true,
        "aria-label": `${PRODUCT_NAME} is generating a response`,
      })}
    >
      <SuggestionEyebrow eyebrow={eyebrow} trailing={useRelativeTime(timestamp)} />
      {hasDisplayContent(children) && <div className="type-body">{children}</div>}
      {metaLine && <p className="truncate type-micro text-muted-foreground">{metaLine}</p>}
      {contextLine && <Context {...contextLine} />}
      {isStreaming ? <StreamingFooter {...props} /> : <FinishedFooter {...props} />}
    </div>
  )
}

const ThinkingDots = () => (
  <output aria-label={`${PRODUCT_NAME} is thinking`} className="flex h-6 items-center gap-1">
    {[0, 90, 180].map((delay) => (
      <span
        key={delay}
        className="size-1.5 animate-thinking-dot rounded-full bg-muted-foreground"
        style={{ animationDelay: `${delay}ms` }}
      />
    ))}
  </output>
)

interface ThinkingCardProps extends Pick<GuidanceCardProps, "contextLine" | "eyebrow"> {
  readonly footer?: ReactNode
}

/** Holds the place of a card that is still being written. */
export const GuidanceThinkingCard = ({ contextLine, eyebrow, footer }: ThinkingCardProps) => (
  <div className={cn("animate-fade-in", CARD)}>
    <SuggestionEyebrow eyebrow={eyebrow} />
    {contextLine && <Context {...contextLine} />}
    <div className="-mr-1.5 -mb-2 flex items-center justify-between">
      <ThinkingDots />
      {footer}
    </div>
  </div>
)
