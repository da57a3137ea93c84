import { useNavigate } from "@tanstack/react-router"
import type { ReactNode } from "react"
import type { MeetingAgenda } from "#web/api/agendas/meeting-agenda.ts"
import { encodeLibraryEntryRef } from "#web/api/library/entry-ref-key.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { LibraryEntryMenu } from "#web/library/entry-views/library-entry-menu.tsx"
import { useNamedAgenda } from "./use-named-agenda.ts"

/** A thread's agenda as an entry of the library. Without one it has only its name. */
export const useAgendaEntry = (enabled: boolean, agenda: MeetingAgenda | null) => {
  const { entry, name } = useNamedAgenda(enabled, agenda)
  const navigate = useNavigate()
  if (!entry) return { name }
  return {
    name,
    rowMenu: <LibraryEntryMenu entry={entry} surface="rail" />,
    renderBarMenu: (extraItems: ReactNode) => (
      <LibraryEntryMenu entry={entry} surface="panel" extraItems={extraItems} />
    ),
    expand: () =>
      logRejection(navigate({ to: "/artifacts/$entryRef", params: { entryRef: encodeLibraryEntryRef(entry.ref) } })),
  }
}
