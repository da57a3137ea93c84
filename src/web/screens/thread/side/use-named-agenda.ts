import { useMemo } from "react"
import type { MeetingAgenda } from "#web/api/agendas/meeting-agenda.ts"
import type { EntryRef } from "#web/api/library/entry-ref.ts"
import { useLibraryEntry } from "#web/library/entries/use-library-entry.ts"

/** An agenda's entry in the library, whose name the user can change there. */
export const useNamedAgenda = (enabled: boolean, agenda: MeetingAgenda | null) => {
  const agendaId = (enabled && agenda?.id) || null
  const ref = useMemo((): EntryRef | null => agendaId && { type: "agenda", id: agendaId }, [agendaId])
  const { entry } = useLibraryEntry(ref)
  return { entry, name: entry?.name ?? agenda?.name ?? agenda?.title ?? null }
}
