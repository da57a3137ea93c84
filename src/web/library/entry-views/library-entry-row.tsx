import type { ReactNode } from "react"
import { TruncatedText } from "#design-system/content/truncated-text.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import type { EntryRef } from "#web/api/library/entry-ref.ts"
import type { LibraryEntry } from "#web/api/library/library-entry.ts"
import { ActionRow } from "../lists/action-row.tsx"
import { LibraryEntryMenu } from "./library-entry-menu.tsx"

interface LibraryEntryRowProps {
  readonly entry: LibraryEntry
  readonly onOpen?: (() => void) | undefined
  readonly active?: boolean | undefined
  readonly menu?: ReactNode
}

export const LibraryEntryRow = ({ entry, ...row }: LibraryEntryRowProps) => (
  <ActionRow {...row}>
    <Icon icon="ph:books" aria-label="Artifact" className={row.active ? "text-primary" : "text-muted-foreground"} />
    <TruncatedText text={entry.name} side="right" className="type-nav leading-5" />
  </ActionRow>
)

interface LibraryEntryNavItemProps {
  readonly entry: LibraryEntry
  readonly active: boolean
  readonly onOpen: (ref: EntryRef) => void
}

/** A pinned entry in the sidebar. */
export const LibraryEntryNavItem = ({ entry, active, onOpen }: LibraryEntryNavItemProps) => (
  <LibraryEntryRow
    entry={entry}
    active={active}
    onOpen={() => onOpen(entry.ref)}
    menu={<LibraryEntryMenu entry={entry} surface="pinned" />}
  />
)
