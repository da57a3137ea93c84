import { useEffect, useRef } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { Spinner } from "#design-system/status/spinner.tsx"
import { type CompanionCallStatus, isCallEnded } from "#web/api/assistance/companion.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { useSettledPracticeEventProps } from "#web/threads/practice/use-practice-call.ts"
import { TabNotice } from "../tab-notice.tsx"
import { SummaryContent, type SummaryContentProps } from "./summary-content.tsx"
import { useSummaryState } from "./use-summary-state.ts"

export const NO_SUMMARY_TEXT = "No summary is available for this call."

export interface SummaryTabProps {
  readonly sessionId: string
  readonly threadId?: string | null | undefined
  readonly callState: CompanionCallStatus
  readonly meetingTitle: string
  /** The tab is the visible one. */
  readonly isActive?: boolean | undefined
}

type SummaryViewProps = ReturnType<typeof useSummaryState> & Omit<SummaryContentProps, "content">

const SummaryView = ({ content, retry, state, ...about }: SummaryViewProps) => {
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
  return content ? <SummaryContent content={content} {...about} /> : <TabNotice>{NO_SUMMARY_TEXT}</TabNotice>
}

export const SummaryTab = ({
  sessionId,
  threadId = null,
  callState,
  meetingTitle,
  isActive = true,
}: SummaryTabProps) => {
  const summary = useSummaryState(sessionId, callState)
  const practiceTag = useSettledPracticeEventProps(threadId)

  const isViewed = isActive && isCallEnded(callState)
  useEffect(() => {
    if (!isViewed || practiceTag === null) return
    getAnalytics().trackEvent("post_call.summary.viewed", { sessionId, summaryContentId: null, ...practiceTag })
  }, [isViewed, practiceTag, sessionId])

  const element = useRef<HTMLDivElement>(null)
  const retry = () => {
    element.current?.focus({ preventScroll: true }) // The button gives way to the new summary.
    summary.retry()
  }
  return (
    <div ref={element} tabIndex={-1} className="outline-hidden">
      <SummaryView
        {...summary}
        retry={retry}
        sessionId={sessionId}
        meetingTitle={meetingTitle}
        practiceTag={practiceTag ?? {}}
      />
    </div>
  )
}
