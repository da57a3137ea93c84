/*
 * Lists the entries that `useManagedEntries` returns and opens a share dialog for the one
 * selected. The list takes its paging state and callbacks as props, while the section owns the
 * hook, the selection and the open state. Paging goes on by scrolling until it fails, after which
 * the retry button calls the same `loadMore`. While an entry is selected, each render matches it
 * with the current entries, so the dialog follows a refreshed list.
 */
import { useId, useState } from "react"
import { TruncatedText } from "#design-system/content/truncated-text.tsx"
import { useInfiniteScroll } from "#design-system/hooks/use-infinite-scroll.ts"
import { FailureNotice } from "#design-system/status/failure-notice.tsx"
import { encodeLibraryEntryRef, sameLibraryEntry } from "#web/api/library/entry-ref-key.ts"
import type { ManagedEntry } from "#web/api/library/library-pages.ts"
import { AccessIcon, DisplayTypeIcon } from "../entry-views/entry-icons.tsx"
import { ActionRow } from "../lists/action-row.tsx"
import { CopyShareLinkButton } from "./copy-share-link-button.tsx"
import { ShareEntryDialog } from "./share-entry-dialog.tsx"
import { type ManagedEntries, useManagedEntries } from "./use-managed-entries.ts"

export const MANAGED_SECTION_TITLE = "Shared by former teammates"

interface ManagedEntriesListProps extends ManagedEntries {
  readonly onOpen: (entry: ManagedEntry) => void
}

export const ManagedEntriesList = (props: ManagedEntriesListProps) => {
  const { entries, hasMore, loadingMore, loadMore, loadMoreFailed, onOpen } = props
  const headingId = useId()
  // Scrolling loads more only while a further page exists and no load is running; a failed page
  // waits for the retry button.
  const { rootRef, sentinelRef } = useInfiniteScroll(loadMore, hasMore && !loadingMore && !loadMoreFailed)
  // Comes after the hooks, which React needs to run in the same order on every render.
  if (entries.length === 0) return null
  return (
    <section className="border-t border-border-subtle pt-5">
      <h3 id={headingId} className="type-title">
        {MANAGED_SECTION_TITLE}
      </h3>
      <div ref={rootRef} className="-mx-2.5 mt-2 max-h-72 overflow-y-auto">
        <ul aria-labelledby={headingId} className="flex flex-col gap-0.5">
          {entries.map((entry) => (
            <li key={encodeLibraryEntryRef(entry.ref)}>
              <ActionRow onOpen={() => onOpen(entry)}>
                <DisplayTypeIcon displayType={entry.displayType} className="text-muted-foreground" />
                <TruncatedText text={entry.name} className="flex-1 type-nav leading-5" />
                <span className="max-w-1/3 truncate type-micro text-muted-foreground">{entry.author.name}</span>
                <AccessIcon access={entry.access} className="text-muted-foreground" />
              </ActionRow>
            </li>
          ))}
        </ul>
        <div ref={sentinelRef} />
      </div>
      {loadMoreFailed && (
        <FailureNotice className="mt-2" onRetry={loadMore}>
          Couldn't load more
        </FailureNotice>
      )}
    </section>
  )
}

/** For admins: what former teammates had shared, each with its share dialog. */
export const ManagedEntriesSection = ({ roster }: { readonly roster: object | undefined }) => {
  const managed = useManagedEntries(roster)
  // Stays set when the dialog closes, as `open` is a separate state, so closing doesn't remove the
  // dialog component.
  const [selected, setSelected] = useState<ManagedEntry | null>(null)
  const [open, setOpen] = useState(false)

  // Sets state while rendering, which makes React render again at once with the new value. The
  // check `next !== selected` ends the loop: once the listed object is the selected one, nothing
  // more is set.
  if (selected) {
    const listed = managed.entries.find(({ ref }) => sameLibraryEntry(ref, selected.ref))
    // An entry missing from the loaded pages is kept while a later page is loading or has failed,
    // because it may be there. Otherwise the selection becomes null and the dialog goes with it.
    const mayBeOnLaterPage = managed.loadingMore || managed.loadMoreFailed
    const next = listed ?? (mayBeOnLaterPage ? selected : null)
    if (next !== selected) setSelected(next)
  }

  const select = (entry: ManagedEntry) => {
    setSelected(entry)
    setOpen(true)
  }
  // The key gives each entry a dialog of its own, so no state carries over from the one before.
  return (
    <>
      <ManagedEntriesList {...managed} onOpen={select} />
      {selected && (
        <ShareEntryDialog
          key={encodeLibraryEntryRef(selected.ref)}
          entryRef={selected.ref}
          name={selected.name}
          access={selected.access}
          open={open}
          onOpenChange={setOpen}
          footerAction={<CopyShareLinkButton entryRef={selected.ref} access={selected.access} />}
        />
      )}
    </>
  )
}
