import { useAtomSet } from "@effect/atom-react"
import { useNavigate, useParams } from "@tanstack/react-router"
import { useEffect } from "react"
import { encodeLibraryEntryRef } from "#web/api/library/entry-ref-key.ts"
import type { LibraryEntry, PinnedEntry } from "#web/api/library/library-entry.ts"
import { mobileNavOpenAtom } from "#web/base/layout/frame-state.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import type { AgendaReporter } from "#web/library/agenda/agenda-lifecycle.tsx"
import { usePinnedEntries } from "#web/library/entries/use-pinned-entries.ts"
import { useAgendaViewReporter } from "#web/library/entries/use-view-recording.ts"
import { LibraryEntryNavItem } from "#web/library/entry-views/library-entry-row.tsx"
import type { PinnedItemRow } from "../sidebar/sidebar-nav-model.ts"

/** What the shell uses of the library. */
export interface ShellLibrary {
  readonly pinnedRows: ReadonlyArray<PinnedItemRow>
  readonly agendaReporter: AgendaReporter
}

const PinnedEntryRow = ({ entry }: { readonly entry: LibraryEntry }) => {
  const entryRef = encodeLibraryEntryRef(entry.ref)
  const active = useParams({ strict: false, select: (params) => params.entryRef === entryRef })
  const navigate = useNavigate()
  const setDrawerOpen = useAtomSet(mobileNavOpenAtom)
  const open = () => {
    setDrawerOpen(false)
    logRejection(navigate({ to: "/artifacts/$entryRef", params: { entryRef }, search: { from: "pin" } }))
  }
  return <LibraryEntryNavItem entry={entry} active={active} onOpen={open} />
}

const toRow = ({ entry, pinnedAt }: PinnedEntry): PinnedItemRow => ({
  kind: "artifact",
  id: encodeLibraryEntryRef(entry.ref),
  pinnedAt: pinnedAt.getTime(),
  content: <PinnedEntryRow entry={entry} />,
})

/** Reports its results by callback: a provider around the screen would remount the screen once this code has loaded. */
export const LibraryHost = ({ onChange }: { readonly onChange: (library: ShellLibrary) => void }) => {
  const { pins } = usePinnedEntries()
  const agendaReporter = useAgendaViewReporter()
  useEffect(() => onChange({ pinnedRows: pins.map(toRow), agendaReporter }), [onChange, pins, agendaReporter])
  return null
}
