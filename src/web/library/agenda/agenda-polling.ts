import type { AgendaPhase } from "#web/api/agendas/meeting-agenda.ts"

export const AGENDA_FIRST_POLL_MS = 10_000
const LIVE_POLL_MS = 5000

export const AGENDA_POLL_MS_BY_PHASE: Readonly<Record<AgendaPhase, number | null>> = {
  prep: 30_000,
  live: LIVE_POLL_MS,
  finishing: LIVE_POLL_MS,
  final: null,
}

interface PollFacts {
  /** Undefined when there is no agenda. */
  readonly phase: AgendaPhase | undefined
  readonly hasError: boolean
  readonly watched: boolean
  readonly watchedOrRecent: boolean
}

/** Null: no polling. */
export const meetingAgendaPollMs = ({ hasError, phase, watched, watchedOrRecent }: PollFacts): number | null => {
  if (phase === "prep" && watchedOrRecent) return LIVE_POLL_MS
  // The user has joined the call again, and the agenda goes on soon.
  if (phase === "final" && watched) return AGENDA_FIRST_POLL_MS
  if (phase) return AGENDA_POLL_MS_BY_PHASE[phase]
  if (hasError) return LIVE_POLL_MS
  return watched ? AGENDA_FIRST_POLL_MS : null
}
