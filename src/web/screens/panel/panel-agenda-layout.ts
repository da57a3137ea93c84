import type { AgendaTopic, MeetingAgenda } from "#web/api/agendas/meeting-agenda.ts"

/** How many of the covered topics stand in for the active one when nothing is left to discuss. */
const DEFAULT_COMPLETED_ROWS = 2

interface PanelAgendaLayout {
  readonly active: AgendaTopic | null
  readonly next: AgendaTopic | null
  readonly pending: ReadonlyArray<AgendaTopic>
  readonly completed: ReadonlyArray<AgendaTopic>
}

/** Goes on from the topic that is being discussed, and comes back to the ones that were skipped at the end. */
export const panelAgendaLayout = ({
  focusTopicId,
  topics,
}: Pick<MeetingAgenda, "focusTopicId" | "topics">): PanelAgendaLayout => {
  const focus = Math.max(
    0,
    topics.findIndex(({ id }) => id === focusTopicId),
  )
  const fromFocus = [...topics.slice(focus), ...topics.slice(0, focus)]
  const [active = null, next = null, ...pending] = fromFocus.filter(({ covered }) => !covered)
  return { active, next, pending, completed: topics.filter(({ covered }) => covered) }
}

interface PanelAgendaRows {
  /** Always shown. */
  readonly head: ReadonlyArray<AgendaTopic>
  /** Shown one by one as the user drags the strip open. */
  readonly tail: ReadonlyArray<AgendaTopic>
}

export const panelAgendaRows = ({ active, completed, next, pending }: PanelAgendaLayout): PanelAgendaRows => {
  const open = [active, next].filter((topic) => topic !== null)
  if (open.length > 0) return { head: open, tail: [...pending, ...completed] }
  return { head: completed.slice(0, DEFAULT_COMPLETED_ROWS), tail: completed.slice(DEFAULT_COMPLETED_ROWS) }
}
