import { Spinner } from "#design-system/status/spinner.tsx"
import type { CompanionCallStatus, CompanionTab } from "#web/api/assistance/companion.ts"
import type { CallBotSession } from "#web/api/calls/call-bot-session.ts"
import type { LiveParticipant } from "#web/api/calls/live-participant.ts"
import { componentOnDemand } from "#web/base/code-on-demand.tsx"
import { SectionErrorBoundary } from "#web/base/section-error-boundary.tsx"
import type { AgendaState } from "#web/library/agenda/use-meeting-agenda.ts"
import { LiveAgendaTab } from "../../agenda/live-agenda-tab.tsx"
import { MeetingDetailsSection } from "../../details/meeting-details-section.tsx"
import { isDesktopSession } from "../../session/thread-call-session.ts"
import { TabNotice } from "../../tab-notice.tsx"
import type { PanelOnCallActions } from "../panel-transcript.tsx"
import { TranscriptTab } from "./transcript-tab.tsx"

/** It brings the Markdown renderer, which no tab needs during the call. */
const SummaryTab = componentOnDemand(
  async () => (await import("../../summary/summary-tab.tsx")).SummaryTab,
  <TabNotice aria-label="Loading summary" className="animate-skeleton">
    <Spinner />
  </TabNotice>,
)

interface Props {
  readonly agendaState: AgendaState | undefined
  readonly activeTab: CompanionTab
  readonly summaryVisited: boolean
  readonly session: CallBotSession
  readonly callState: CompanionCallStatus
  readonly participants: ReadonlyArray<LiveParticipant>
  readonly attendeesLoading: boolean
  readonly meetingDescription: string | null
  readonly currentUserEmail: string | null
  readonly currentUserName: string | null
  readonly meetingTitle: string
  readonly onCallActions: PanelOnCallActions | undefined
  readonly sessionStartedAt: string | null
}

/** The transcript, and the summary once visited, stay mounted behind other tabs, so that their streams keep running. */
export const CompanionTabPanels = (props: Props) => {
  const { activeTab, agendaState, callState, currentUserName, session } = props
  const isDesktop = isDesktopSession(session)
  return (
    <>
      {activeTab === "agenda" && agendaState && <LiveAgendaTab agendaState={agendaState} sessionId={session.id} />}
      {activeTab === "details" && (
        <div className="p-6">
          <MeetingDetailsSection
            participants={props.participants}
            isLoading={props.attendeesLoading}
            description={props.meetingDescription}
            currentUserEmail={props.currentUserEmail}
            currentUserName={currentUserName}
            botDisplayName={session.botDisplayName}
          />
        </div>
      )}
      <TranscriptTab
        sessionId={session.id}
        callState={callState}
        isActive={activeTab === "transcript"}
        onCallActions={props.onCallActions}
        sessionStartedAt={props.sessionStartedAt}
        artifactThreadId={isDesktop ? session.threadId : null}
        selfSpeakerName={isDesktop ? currentUserName : null}
      />
      {props.summaryVisited && (
        <div hidden={activeTab !== "summary"} className="p-6">
          <SectionErrorBoundary sectionName="The summary">
            <SummaryTab
              sessionId={session.id}
              threadId={session.threadId}
              callState={callState}
              meetingTitle={props.meetingTitle}
              isActive={activeTab === "summary"}
            />
          </SectionErrorBoundary>
        </div>
      )}
    </>
  )
}
