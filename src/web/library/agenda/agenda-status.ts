/*
 * Picks the one status sentence shown above an agenda, from its health and from troubles on the
 * client's side.
 */
import type { AgendaHealth } from "#web/api/agendas/meeting-agenda.ts"

export const AGENDA_STATUS_TEXTS: Partial<Readonly<Record<AgendaHealth, string>>> = {
  starting: "Starting agenda tracking",
  delayed: "Agenda updates are delayed",
  unavailable: "Agenda tracking is unavailable · saved progress is preserved",
  finishing: "Finishing the last discussion updates",
  final: "Saved agenda · meeting finished",
  incomplete: "Saved agenda · some discussion could not be tracked",
}

interface AgendaTroubles {
  readonly hasError?: boolean
  readonly coverageError?: boolean
  readonly differentRecording?: boolean
}

/**
 * The first trouble that holds hides the later ones and the health: with both `hasError` and
 * `coverageError`, only the interrupted connection is shown.
 */
export const agendaStatusLine = (health: AgendaHealth, troubles: AgendaTroubles = {}): string | null => {
  if (troubles.hasError) return "Connection interrupted · showing the last saved agenda"
  if (troubles.coverageError) return "Couldn't save your last change · click the mark to try again"
  if (troubles.differentRecording) return "This saved agenda belongs to an earlier recording of this meeting"
  // A health without a text gives null, which keeps the section's live region but leaves it empty.
  return AGENDA_STATUS_TEXTS[health] ?? null
}
