import { codeOnDemand } from "#web/base/code-on-demand.tsx"
import { CanvasPanel } from "#web/base/layout/canvas-panel.tsx"
import { useCallPanel } from "#web/meetings/bots/use-call-panel.ts"
import { useCallSession } from "../../session/use-call-session.ts"
import type { PanelOnCallActions } from "../panel-transcript.tsx"
import { useCallPanelHost, useCloseOnLoadFailure } from "../use-call-panel-host.ts"

/** The panel slides in once this has arrived, never empty. */
const bodyCode = codeOnDemand(() => import("./session-side-panel.tsx"))

interface Props {
  readonly threadId: string
  readonly onCallActions?: PanelOnCallActions | undefined
}

/** The call beside its thread, where neither agendas nor on-call actions are on. Mount it for the thread's whole life. */
export const CallBotSidePanel = ({ threadId, onCallActions }: Props) => {
  const { close, initialTab, sessionId } = useCallPanel()
  const { session } = useCallSession(sessionId)
  const hasContent = session?.threadId === threadId
  const body = bodyCode.useCode(hasContent, useCloseOnLoadFailure(close))
  const isShown = hasContent && body !== undefined
  useCallPanelHost(threadId, "CallBotSidePanel", isShown)
  return (
    <CanvasPanel ariaLabel="Meeting details" open={isShown}>
      {isShown && session && (
        <body.SessionSidePanel
          key={session.id}
          session={session}
          threadId={threadId}
          initialTab={initialTab}
          onCallActions={onCallActions}
          onClose={close}
        />
      )}
    </CanvasPanel>
  )
}
