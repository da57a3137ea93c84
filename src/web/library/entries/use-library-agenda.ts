import type { MeetingAgenda } from "#web/api/agendas/meeting-agenda.ts"
import { MeetingAgendasGroup } from "#web/api/agendas/meeting-agendas-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { ArtifactLibraryGroup } from "#web/api/library/artifact-library-group.ts"
import type { EntryRef } from "#web/api/library/entry-ref.ts"
import { AGENDA_POLL_MS_BY_PHASE } from "../agenda/agenda-polling.ts"
import { type SendCoverage, useAgendaCoverage } from "../agenda/use-agenda-coverage.ts"
import type { AgendaState } from "../agenda/use-meeting-agenda.ts"
import { entryReadState, useEntryEvents } from "./entry-read.ts"

/** The agenda behind an entry. Nothing is read for other entries. */
export const useLibraryAgenda = (entryRef: EntryRef | null) => {
  const ref = entryRef?.type === "agenda" ? entryRef : null
  const query = useQuery(ref && ApiClient.query(ArtifactLibraryGroup, "getEntryAgenda", { path: { ref } }), {
    pollMs: (view) => (view ? AGENDA_POLL_MS_BY_PHASE[view.agenda.phase] : null),
  })
  // A final agenda isn't polled, but its owner can still mark it.
  useEntryEvents(ref ? [ref] : [], query.refresh)
  const { failed, notFound, value: read } = entryReadState(query)
  return { read, notFound, failed, stale: read !== null && query.error !== null, refresh: query.refresh }
}
export type LibraryAgendaState = ReturnType<typeof useLibraryAgenda>

const sendById = ApiClient.mutation(MeetingAgendasGroup, "setMeetingAgendaCoverageById")
const send: SendCoverage = ({ id }, entryId, payload) => sendById({ path: { agendaId: id, entryId }, payload })

export const useLibraryAgendaCoverage = (agenda: MeetingAgenda, stale: boolean, refresh: () => void): AgendaState => ({
  ...useAgendaCoverage(agenda, refresh, send),
  isLoading: false,
  hasError: stale,
  refresh,
})
