import type { ComponentProps } from "react"
import { Button } from "../controls/button.tsx"
import { cn } from "../styles/cn.ts"
import { Icon } from "../icons/icon.tsx"

export interface FailureNoticeProps extends ComponentProps<"div"> {
  readonly onRetry?: (() => void) | undefined
  readonly retryLabel?: string | undefined
  /** The button's accessible name, where its label says too little. */
  readonly retryName?: string | undefined
}

/** One line that says what failed, shown in addition to the last loaded content. */
export const FailureNotice = ({
  onRetry,
  retryLabel = "Try again",
  retryName,
  className,
  children,
  ...props
}: FailureNoticeProps) => (
  <div
    role="alert"
    className={cn("flex items-center gap-3 rounded border border-destructive-border py-2 pr-2 pl-3", className)}
    {...props}
  >
    <Icon icon="ph:warning-circle" className="text-destructive" />
    <p className="min-w-0 flex-1 py-1 type-helper text-pretty text-foreground">{children}</p>
    {onRetry && (
      <Button type="button" variant="outline" size="sm" aria-label={retryName} onClick={() => onRetry()}>
        {retryLabel}
      </Button>
    )}
  </div>
)
