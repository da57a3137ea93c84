/*
 * Turns a thread's attached entries into rows for the list of its artifacts. An open entry gets a
 * row with its icon, name, menu and time, while one in another state gets a fixed notice without a
 * name or a menu.
 */
import { TruncatedText } from "#design-system/content/truncated-text.tsx"
import { encodeLibraryEntryRef } from "#web/api/library/entry-ref-key.ts"
import type { AttachedEntry } from "#web/api/library/library-entry.ts"
import { RemovedArtifactNotice } from "../cards/removed-artifact-notice.tsx"
import { ActionRow, RowTime } from "../lists/action-row.tsx"
import type { LeadingRow } from "../lists/thread-artifacts-list.tsx"
import { DisplayTypeIcon } from "./entry-icons.tsx"
import { LibraryEntryMenu } from "./library-entry-menu.tsx"

/**
 * Narrowed to the open state, so that `onOpen` can't be handed an attachment that was removed.
 */
export type OpenAttachedEntry = Extract<AttachedEntry, { state: "open" }>

interface AttachedEntryRowProps {
  readonly attached: OpenAttachedEntry
  readonly onOpen: (attached: OpenAttachedEntry) => void
}

export const AttachedEntryRow = ({ attached, onOpen }: AttachedEntryRowProps) => (
  <ActionRow onOpen={() => onOpen(attached)} menu={<LibraryEntryMenu entry={attached.entry} surface="rail" />}>
    <DisplayTypeIcon displayType={attached.entry.displayType} className="text-muted-foreground" />
    <TruncatedText text={attached.entry.name} className="flex-1 type-nav leading-5" />
    <RowTime time={attached.attachedAt} />
  </ActionRow>
)

/**
 * One element serves for all such rows, as it depends on nothing in the attachment. Their keys
 * come from the position among all entries: a removed one after an open one is `removed:1`.
 */
const REMOVED = <RemovedArtifactNotice reason="removed" className="gap-2.5 border-0 px-2.5 py-1.5" />

/** The rows that stand above a thread's artifacts. */
export const attachedEntryRows = (
  entries: ReadonlyArray<AttachedEntry>,
  onOpen: AttachedEntryRowProps["onOpen"],
): ReadonlyArray<LeadingRow> =>
  entries.map((attached, index) =>
    attached.state === "open"
      ? {
          key: encodeLibraryEntryRef(attached.entry.ref),
          label: attached.entry.name,
          node: <AttachedEntryRow attached={attached} onOpen={onOpen} />,
        }
      : { key: `removed:${index}`, label: "", node: REMOVED },
  )
