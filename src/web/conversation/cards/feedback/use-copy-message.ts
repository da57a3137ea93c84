/*
 * Pairs copying with its analytics event and returns the result under the feedback bar's prop
 * names, so it can be spread into the bar.
 */
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { copyToClipboard } from "#web/base/clipboard.ts"
import { useCopyWithRevert } from "#web/base/use-copy-with-revert.ts"

export const useCopyMessage = (text: string, messageId: string | undefined, threadId: string | undefined) => {
  const { copy, isCopied } = useCopyWithRevert(text, {
    copyFn: copyToClipboard,
    onCopied: () => getAnalytics().trackEvent("feedback.copy.clicked", { messageId, threadId }),
  })
  return { isCopied, copyToClipboard: copy }
}
