import { useUserProfile } from "#web/account/user-profile.ts"
import { isDesktopSession } from "#web/companion/session/thread-call-session.ts"
import { TranscriptDialog } from "#web/companion/transcript/transcript-dialog.tsx"
import { CaptureIndicator } from "#web/meetings/capture/capture-indicator.tsx"
import type { ThreadTools } from "../tools/thread-tools.ts"

interface Props {
  readonly threadId: string
  readonly tools: Pick<ThreadTools, "call" | "isTranscriptOpen" | "setTranscriptOpen">
}

/** How Orvo attends the call, beside the composer's menu, with the live transcript above it. */
export const CaptureSlot = ({ threadId, tools }: Props) => {
  const { call, isTranscriptOpen, setTranscriptOpen } = tools
  const { capture, session, sessionId } = call
  const { profile } = useUserProfile()
  if (capture === null) return null
  return (
    <TranscriptDialog
      sessionId={sessionId}
      sessionStartedAt={session?.startedAt ?? null}
      selfSpeakerName={session && isDesktopSession(session) ? profile?.displayName : undefined}
      open={isTranscriptOpen}
      onOpenChange={setTranscriptOpen}
      anchor={
        <CaptureIndicator
          {...capture}
          threadId={threadId}
          onCallActionsEnabled
          onAddOrvoToCall={call.addToCall}
          onOpenTranscript={() => setTranscriptOpen(true)}
          transcriptBound={sessionId !== null}
          transcriptOpen={isTranscriptOpen}
        />
      }
    />
  )
}
