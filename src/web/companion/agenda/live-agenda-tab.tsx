import { useAgendaLifecycleReport } from "#web/library/agenda/agenda-lifecycle.tsx"
import { LiveAgenda } from "#web/library/agenda/live-agenda.tsx"
import type { AgendaState } from "#web/library/agenda/use-meeting-agenda.ts"

interface Props {
  readonly agendaState: AgendaState
  /** The call that is shown beside the agenda. */
  readonly sessionId?: string | null | undefined
}

/** The agenda as a panel's body. It counts as shown for as long as this is mounted. */
export const LiveAgendaTab = ({ agendaState, sessionId }: Props) => {
  useAgendaLifecycleReport(agendaState.agenda)
  return (
    <div className="px-6 py-4">
      <LiveAgenda state={agendaState} sourceSessionId={sessionId} />
    </div>
  )
}
