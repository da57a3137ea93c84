import { useEffect, useEffectEvent, useId, useRef, useState } from "react"
import { TabList } from "#design-system/layout/tabs.tsx"
import { useUserProfile } from "#web/account/user-profile.ts"
import type { CompanionCallStatus, CompanionTab } from "#web/api/assistance/companion.ts"
import type { CallBotSession } from "#web/api/calls/call-bot-session.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import type { AgendaState } from "#web/library/agenda/use-meeting-agenda.ts"
import { useCallPanel } from "#web/meetings/bots/use-call-panel.ts"
import { useSettledPracticeEventProps } from "#web/threads/practice/use-practice-call.ts"
import { AgendaPrepPanel } from "../../agenda/agenda-prep-panel.tsx"
import type { CallCompanion } from "../../session/use-call-companion.ts"
import { shownTimes } from "../../stage/call-stage-rules.ts"
import { useCallMeeting } from "../../stage/use-call-meeting.ts"
import { PanelScrollArea } from "../panel-parts.tsx"
import type { PanelOnCallActions } from "../panel-transcript.tsx"
import { CallCompanionHeader } from "./call-companion-header.tsx"
import { analyticsCallState, COMPANION_TABS, companionAttendees, companionTitle } from "./companion-rules.ts"
import { CompanionTabPanels } from "./companion-tab-panels.tsx"
import { useCompanionTab } from "./use-companion-tab.ts"

interface Props {
  readonly agendaState?: AgendaState | undefined
  readonly agendaRequest: number
  readonly companion: CallCompanion
  readonly onClose: () => void
  readonly onCallActions?: PanelOnCallActions | undefined
}

interface CallProps extends Props {
  readonly session: CallBotSession
  readonly callState: CompanionCallStatus
}

/** The tab that is shown. It moves by itself when the agenda is asked for, and to the summary when the call ends. */
const useActiveTab = ({ agendaRequest, agendaState, callState, session }: CallProps) => {
  const { selectedTab, selectTab } = useCompanionTab(session.threadId, session.id)

  const request = agendaState ? agendaRequest : 0
  useEffect(() => {
    if (request > 0) selectTab("agenda")
  }, [request, selectTab])

  const liveSessionId = useRef<string>(null)
  useEffect(() => {
    if (callState !== "live" && liveSessionId.current === session.id) selectTab("summary")
    liveSessionId.current = callState === "live" ? session.id : null
  }, [callState, selectTab, session.id])

  const { initialTab } = useCallPanel()
  useEffect(() => {
    if (initialTab !== "details" && initialTab !== "transcript") return
    selectTab(initialTab)
    // The card of a call's transcript may arrive before the news of the call's end, which would show the summary.
    liveSessionId.current = null
  }, [initialTab, selectTab])

  const tabs = COMPANION_TABS.filter(({ value }) => value !== "agenda" || agendaState)
  const activeTab: CompanionTab =
    tabs.find(({ value }) => value === selectedTab)?.value ?? (agendaState?.agenda ? "agenda" : "details")
  const [summaryVisited, setSummaryVisited] = useState(false)
  if (activeTab === "summary" && !summaryVisited) setSummaryVisited(true)
  return { activeTab, selectTab, summaryVisited, tabs }
}

/** Reports the opening once it is known whether the call is a practice, and returns the way to report a tab. */
const useCompanionAnalytics = ({ callState, session }: CallProps) => {
  const practiceProps = useSettledPracticeEventProps(session.threadId)
  const about = { callState: analyticsCallState(callState), ...practiceProps }
  const hasReported = useRef(false)
  const reportOpened = useEffectEvent(() => getAnalytics().trackEvent("meeting_companion.opened", about))
  useEffect(() => {
    if (practiceProps === null || hasReported.current) return
    hasReported.current = true
    reportOpened()
  }, [practiceProps])
  return (tab: CompanionTab) => getAnalytics().trackEvent("meeting_companion.tab_viewed", { tab, ...about })
}

const CallPanel = (props: CallProps) => {
  const { agendaState, callState, companion, onCallActions, onClose, session } = props
  const { isLoading: isMeetingLoading, meeting, thread } = useCallMeeting(session.threadId, companion)
  const { profile } = useUserProfile()
  const { activeTab, selectTab, summaryVisited, tabs } = useActiveTab(props)
  const reportTab = useCompanionAnalytics(props)
  const idBase = useId()

  const { scheduledEnd, scheduledStart } = shownTimes(meeting)
  const title = companionTitle(thread?.title, session.meetingTitle ?? session.botDisplayName, session.startedAt)
  return (
    <>
      <CallCompanionHeader
        title={title}
        startedAt={companion.startedAt}
        endedAt={companion.endedAt}
        scheduledStartAt={scheduledStart}
        scheduledEndAt={scheduledEnd}
        meetingLink={companion.meetingLink}
        botSessionId={callState === "live" && companion.meetingSource === "bot" ? session.id : null}
        callState={callState}
        onClose={onClose}
      />
      <TabList
        label="Call companion panels"
        idBase={idBase}
        items={tabs}
        value={activeTab}
        className="shrink-0 px-3"
        onValueChange={(tab) => {
          selectTab(tab)
          if (tab !== activeTab) reportTab(tab)
        }}
      />
      <PanelScrollArea
        data-testid="companion-panel-scroll"
        idBase={idBase}
        value={activeTab}
        focusable={activeTab === "details"}
      >
        <CompanionTabPanels
          agendaState={agendaState}
          activeTab={activeTab}
          summaryVisited={summaryVisited}
          session={session}
          callState={callState}
          participants={companionAttendees(companion.participants, meeting?.participants ?? [], session.botDisplayName)}
          attendeesLoading={isMeetingLoading}
          meetingDescription={meeting?.description ?? null}
          currentUserEmail={profile?.email ?? null}
          currentUserName={profile?.displayName ?? null}
          meetingTitle={title}
          onCallActions={onCallActions}
          sessionStartedAt={companion.startedAt}
        />
      </PanelScrollArea>
    </>
  )
}

/** The companion's content: the call, or before there is one the agenda alone. */
export const MeetingCompanion = (props: Props) => {
  const { agendaState, companion, onClose } = props
  const { callState, session } = companion
  if (session && callState) return <CallPanel {...props} session={session} callState={callState} />
  return agendaState && <AgendaPrepPanel agendaState={agendaState} onClose={onClose} />
}
