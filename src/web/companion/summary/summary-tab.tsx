import { useEffect } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { Spinner } from "#design-system/status/spinner.tsx"
import { type CompanionCallStatus, isCallEnded } from "#web/api/assistance/companion.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { useSettledPracticeEventProps } from "#web/threads/practice/use-practice-call.ts"
import { TabNotice } from "../tab-notice.tsx"
import { SummaryContent } from "./summary-content.tsx"
import { useSummaryState } from "./use-summary-state.ts"

export const NO_SUMMARY_TEXT = "No summary is available for this call."

export interface SummaryTabProps {
  readonly sessionId: string | null
  readonly threadId?: string | null | undefined
  readonly callState: CompanionCallStatus
  readonly meetingTitle: string
  /** The tab is the visible one. */
  readonly isActive?: boolean | undefined
}

export const SummaryTab = ({
  sessionId,
  threadId = null,
  callState,
  meetingTitle,
  isActive = true,
}: SummaryTabProps) => {
  const { content, retry, state } = useSummaryState(sessionId, callState)
  const practiceTag = useSettledPracticeEventProps(threadId)

  const isViewed = isActive && isCallEnded(callState)
  useEffect(() => {
    if (!isViewed || sessionId === null || practiceTag === null) return
    getAnalytics().trackEvent("post_call.summary.viewed", { sessionId, summaryContentId: null, ...practiceTag })
  }, [isViewed, practiceTag, sessionId])

  if (state === "unavailable") return <TabNotice>The summary becomes available after the call.</TabNotice>
  if (state === "generating") {
    return (
      <TabNotice aria-label="Generating summary…">
        <Spinner />
        Generating summary…
      </TabNotice>
    )
  }
  if (state === "failed") {
    return (
      <TabNotice role="alert">
        <Icon icon="ph:warning-circle" width={24} className="text-destructive" />
        <p className="text-foreground">Summary generation failed.</p>
        <Button variant="secondary" onClick={retry}>
          Retry
        </Button>
      </TabNotice>
    )
  }
  if (sessionId === null || !content) return <TabNotice>{NO_SUMMARY_TEXT}</TabNotice>
  return (
    <SummaryContent
      sessionId={sessionId}
      content={content}
      meetingTitle={meetingTitle}
      practiceTag={practiceTag ?? {}}
    />
  )
}
