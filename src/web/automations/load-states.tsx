/*
 * Renders the loading and failure states of the automation views: a centered spinner, a block that
 * takes the place of content, and a line that fits beside it. Failures have the alert role, so
 * screen readers announce them when they appear. Trying again is left to the caller through
 * `onRetry`.
 */
import { Button } from "#design-system/controls/button.tsx"
import { EmptyState } from "#design-system/status/empty-state.tsx"
import { Spinner, type SpinnerProps } from "#design-system/status/spinner.tsx"
import { cn } from "#design-system/styles/cn.ts"

export const LoadingBlock = ({ label = "Loading", size, className }: SpinnerProps) => (
  <div className={cn("flex items-center justify-center py-10", className)}>
    <Spinner label={label} size={size} />
  </div>
)

interface FailureProps {
  readonly message: string
  /**
   * Called without the click event, so a function with optional parameters can be passed as it is.
   */
  readonly onRetry: () => void
  readonly className?: string
}

/** In the place of content that couldn't be loaded. */
export const LoadErrorState = ({ message, onRetry, className }: FailureProps) => (
  <EmptyState role="alert" icon="ph:warning-circle" title={message} className={className}>
    <Button type="button" variant="secondary" size="sm" onClick={() => onRetry()}>
      Try again
    </Button>
  </EmptyState>
)

interface InlineFailureProps extends FailureProps {
  /** The button's accessible name, where several of these can show together. */
  readonly retryLabel?: string
}

/**
 * Without `retryLabel` there is no aria-label, and the visible "Try again" names the button.
 */
export const InlineFailure = ({ message, onRetry, retryLabel, className }: InlineFailureProps) => (
  <p role="alert" className={cn("flex flex-wrap items-center gap-x-2 type-helper text-muted-foreground", className)}>
    {message}
    <Button type="button" variant="link" size="sm" aria-label={retryLabel} className="px-0" onClick={() => onRetry()}>
      Try again
    </Button>
  </p>
)

/** Beside content that may be out of date. */
export const RefreshFailedNotice = (props: Omit<InlineFailureProps, "message">) => (
  <InlineFailure message="Couldn't refresh." {...props} />
)
