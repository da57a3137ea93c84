import { codeOnDemand } from "#web/base/code-on-demand.tsx"
import { CanvasPanel } from "#web/base/layout/canvas-panel.tsx"
import type { AgendaState } from "#web/library/agenda/use-meeting-agenda.ts"
import { useCallPanel } from "#web/meetings/bots/use-call-panel.ts"
import { useCallCompanion } from "../../session/use-call-companion.ts"
import type { PanelOnCallActions } from "../panel-transcript.tsx"
import { useCallPanelHost, useCloseOnLoadFailure } from "../use-call-panel-host.ts"

/** The panel slides in once this has arrived, never empty. */
const bodyCode = codeOnDemand(() => import("./meeting-companion.tsx"))

interface Props {
  readonly threadId: string
  readonly agendaState?: AgendaState | undefined
  /** Raised each time the user asks for the agenda; 0 while they haven't. */
  readonly agendaRequest?: number | undefined
  readonly onCloseAgenda?: (() => void) | undefined
  readonly onCallActions?: PanelOnCallActions | undefined
}

/** The call beside its thread, where agendas are on and on-call actions off. Mount it for the thread's whole life. */
export const MeetingCompanionCard = ({ threadId, agendaRequest = 0, onCloseAgenda, ...props }: Props) => {
  const { close, isOpenForThread, sessionId } = useCallPanel()
  const isPanelOpen = isOpenForThread(threadId)
  const isAgendaRequested = agendaRequest > 0 && props.agendaState !== undefined
  const companion = useCallCompanion(threadId, { withParticipants: isPanelOpen || isAgendaRequested })
  const onClose = () => {
    close()
    onCloseAgenda?.()
  }
  const hasContent = isAgendaRequested || (isPanelOpen && companion.session !== null)
  const body = bodyCode.useCode(hasContent, useCloseOnLoadFailure(onClose))
  const isShown = hasContent && body !== undefined
  useCallPanelHost(threadId, "MeetingCompanionSidePanel", isShown)
  return (
    <CanvasPanel ariaLabel="Call companion" surface="card" open={isShown}>
      {isShown && (
        <body.MeetingCompanion
          key={sessionId ?? threadId}
          {...props}
          agendaRequest={agendaRequest}
          companion={companion}
          onClose={onClose}
        />
      )}
    </CanvasPanel>
  )
}
