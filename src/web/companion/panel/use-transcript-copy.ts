import { useRef, useState } from "react"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { copyToClipboard } from "#web/base/clipboard.ts"
import { useCopyWithRevert } from "#web/base/use-copy-with-revert.ts"

export const TRANSCRIPT_COPIED_MS = 2000

/** Makes the text of what a transcript view shows. Null while that is nothing. */
export type TranscriptText = (() => string) | null

/** The state of a "Copy transcript" button. What was offered counts only for the session and phase that offered it. */
export const useTranscriptCopy = (sessionId: string | null, isPastMeeting: boolean) => {
  const source = `${sessionId} ${isPastMeeting}`
  // A ref, so that a new line doesn't render the whole panel.
  const offered = useRef<TranscriptText>(null)
  const [filledSource, setFilledSource] = useState<string | null>(null)
  const { copy, isCopied } = useCopyWithRevert(() => offered.current?.() ?? "", {
    copyFn: copyToClipboard,
    revertDelayMs: TRANSCRIPT_COPIED_MS,
    onCopied: () => getAnalytics().trackEvent("callbot.transcript.copied", { sessionId, isPastMeeting }),
  })
  return {
    copy,
    isCopied,
    canCopy: filledSource === source,
    offerText: (text: TranscriptText): void => {
      offered.current = text
      setFilledSource(text && source)
    },
  }
}
