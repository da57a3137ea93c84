import { EmptyState } from "#design-system/status/empty-state.tsx"
import { CenteredSpinner } from "#design-system/status/centered-spinner.tsx"
import type { EntryRef } from "#web/api/library/entry-ref.ts"
import type { LibraryTab } from "#web/api/library/library-pages.ts"
import { LibraryDayGroups } from "./library-day-groups.tsx"
import type { LibraryBrowse } from "./use-library-browse.ts"

const NOTICE = "py-14"

const noMatchText = (searched: boolean, filtered: boolean): string => {
  if (!filtered) return "No artifacts match your search."
  return searched ? "No artifacts match your search and filter." : "No artifacts match your filter."
}

export const LibraryNoMatch = ({ searched, filtered }: { readonly searched: boolean; readonly filtered: boolean }) => (
  <EmptyState
    icon="ph:magnifying-glass"
    title={<output>{noMatchText(searched, filtered)}</output>}
    className={NOTICE}
  />
)

export const SharedWithYouEmpty = () => (
  <EmptyState icon="ph:users" title="Nothing shared with you yet" className={NOTICE} />
)

export const LibraryEmptyState = () => (
  <EmptyState
    icon="ph:books"
    title="No artifacts yet"
    description="Artifacts the agent creates in your threads show up here."
    className={NOTICE}
  />
)

export interface LibraryListProps {
  readonly browse: LibraryBrowse
  readonly tab: LibraryTab
  readonly onOpen: (ref: EntryRef) => void
}

export const LibraryListBody = ({ browse, tab, onOpen }: LibraryListProps) => {
  const { displayType, entries, error, loading, narrowed, searched } = browse
  if (loading) return <CenteredSpinner />
  if (error)
    return <EmptyState role="alert" icon="ph:warning-circle" title="Couldn't load artifacts" className={NOTICE} />
  if (entries.length > 0) return <LibraryDayGroups entries={entries} onOpen={onOpen} />
  if (narrowed) return <LibraryNoMatch searched={searched} filtered={displayType !== undefined} />
  return tab === "shared_with_you" ? <SharedWithYouEmpty /> : <LibraryEmptyState />
}
