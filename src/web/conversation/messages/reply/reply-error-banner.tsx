import { FailureNotice } from "#design-system/status/failure-notice.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { errorHeadline } from "../../engine/turn-failures.ts"
import { REPLY_WIDTH } from "../message-classes.ts"

export const ERROR_HEADLINE_MAX = 240

interface ReplyErrorBannerProps {
  readonly message: string
  readonly onRetry?: (() => void) | undefined
  readonly errorOptions?: { readonly retryable: boolean } | undefined
}

export const ReplyErrorBanner = ({ message, onRetry, errorOptions }: ReplyErrorBannerProps) => (
  <FailureNotice
    className={cn("animate-fade-in wrap-anywhere", REPLY_WIDTH)}
    onRetry={errorOptions?.retryable === false ? undefined : onRetry}
  >
    {errorHeadline(message, ERROR_HEADLINE_MAX)}
  </FailureNotice>
)
