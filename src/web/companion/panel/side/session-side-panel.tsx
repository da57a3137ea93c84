import { useUserProfile } from "#web/account/user-profile.ts"
import type { CallBotSession } from "#web/api/calls/call-bot-session.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { useCaptureState } from "#web/desktop/recording/use-capture-state.ts"
import { useDesktopRecording } from "#web/desktop/recording/use-desktop-recording.ts"
import { LIVE_SESSION_STATUSES } from "#web/meetings/bots/call-bot-sessions.ts"
import { useCallBotActions } from "#web/meetings/bots/use-call-bot-actions.ts"
import { threadQuery } from "#web/threads/thread-queries.ts"
import { hasSessionEnded, isDesktopSession } from "../../session/thread-call-session.ts"
import { useSessionParticipants } from "../../session/use-call-companion.ts"
import { MeetingSidePanel, type MeetingSidePanelProps } from "./meeting-side-panel.tsx"
import { meetingPanelTitle } from "./side-panel-rules.ts"

interface Props extends Pick<MeetingSidePanelProps, "initialTab" | "onCallActions" | "onClose"> {
  readonly session: CallBotSession
  readonly threadId: string
}

/** Joins the side panel to a session, its thread and this computer's recording. */
export const SessionSidePanel = ({ session, ...props }: Props) => {
  const isActive = LIVE_SESSION_STATUSES.has(session.status)
  const isDesktop = isDesktopSession(session)
  const participants = useSessionParticipants(session, isActive)
  const thread = useQuery(threadQuery(props.threadId)).data
  const { profile } = useUserProfile()
  const { recording } = useCaptureState()
  const { stopRecording } = useDesktopRecording()
  const { leaveCall } = useCallBotActions()

  return (
    <MeetingSidePanel
      {...props}
      meeting={{
        title: meetingPanelTitle(thread?.title, session),
        date: session.startedAt,
        meetingLink: session.meetingLink,
        participants,
      }}
      sessionId={session.id}
      isOrvoJoined={isActive}
      isPastMeeting={hasSessionEnded(session)}
      isDesktopSession={isDesktop}
      selfSpeakerName={profile?.displayName ?? null}
      // Only the computer that records a call can stop it, and it may be recording another by now.
      canStop={!isDesktop || recording.backendSessionId === session.id}
      onLeave={() => void (isDesktop ? stopRecording() : leaveCall(session.id))}
    />
  )
}
