import { useUserProfile } from "#web/account/user-profile.ts"
import { isDesktopSession } from "#web/companion/session/thread-call-session.ts"
import { TranscriptDialog } from "#web/companion/transcript/transcript-dialog.tsx"
import { CaptureIndicator } from "#web/meetings/capture/capture-indicator.tsx"
import type { ThreadCall } from "./thread-call.ts"

interface Props {
  readonly threadId: string
  readonly call: ThreadCall
  readonly isTranscriptOpen: boolean
  readonly onTranscriptOpenChange: (open: boolean) => void
}

/** How Orvo attends the call, beside the composer's menu, with the live transcript above it. */
export const CaptureSlot = ({ call, isTranscriptOpen, onTranscriptOpenChange, threadId }: Props) => {
  const { profile } = useUserProfile()
  const { capture, session, sessionId } = call
  if (capture === null) return null
  return (
    <TranscriptDialog
      sessionId={sessionId}
      sessionStartedAt={session?.startedAt ?? null}
      selfSpeakerName={session && isDesktopSession(session) ? profile?.displayName : undefined}
      open={isTranscriptOpen}
      onOpenChange={onTranscriptOpenChange}
      anchor={
        <CaptureIndicator
          {...capture}
          threadId={threadId}
          onCallActionsEnabled
          onAddOrvoToCall={call.addToCall}
          onOpenTranscript={() => onTranscriptOpenChange(true)}
          transcriptBound={sessionId !== null}
          transcriptOpen={isTranscriptOpen}
        />
      }
    />
  )
}
