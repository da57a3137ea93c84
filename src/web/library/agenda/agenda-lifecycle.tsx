import { createContext, type ReactNode, use, useEffect, useEffectEvent, useRef } from "react"
import type { AgendaLifecycleReport, SharedMeetingAgenda } from "#web/api/agendas/meeting-agenda.ts"

export type AgendaReporter = (report: AgendaLifecycleReport) => unknown

const ReporterContext = createContext<AgendaReporter | null>(null)

interface ProviderProps {
  readonly reporter: AgendaReporter | null
  readonly children: ReactNode
}

export const AgendaLifecycleProvider = ({ reporter, children }: ProviderProps) => (
  <ReporterContext value={reporter}>{children}</ReporterContext>
)

/** Reports that an agenda is on screen, that a newer revision of it is, and that it has gone. */
export const useAgendaLifecycleReport = (agenda: Pick<SharedMeetingAgenda, "id" | "revision"> | null): void => {
  const reporter = use(ReporterContext)
  const report = useEffectEvent((event: AgendaLifecycleReport) => {
    // The report only affects the library's order, so a failure must not break the view.
    Promise.resolve(event)
      .then(reporter)
      .catch(() => {})
  })
  const [agendaId, revision] = [agenda?.id, agenda?.revision]
  const reportedRevision = useRef<number>(null)

  useEffect(() => {
    if (!agendaId) return
    report({ kind: "opened", agendaId })
    return () => {
      reportedRevision.current = null
      report({ kind: "closed", agendaId })
    }
  }, [agendaId])

  useEffect(() => {
    if (!agendaId || revision === undefined) return
    const reported = reportedRevision.current ?? revision
    if (revision > reported) report({ kind: "shown_newer", agendaId })
    reportedRevision.current = Math.max(reported, revision)
  }, [agendaId, revision])
}
