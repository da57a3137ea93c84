import { useAtom } from "@effect/atom-react"
import { type ReactElement, useCallback, useRef, useState } from "react"
import type { ThreadNavRow } from "#web/threads/nav/thread-nav-rows.ts"
import { useFocusAfterRowRemoval } from "#web/threads/nav/use-focus-after-row-removal.ts"
import { dialogOnDemand } from "#web/base/code-on-demand.tsx"
import { LongList } from "./long-list.tsx"
import type { SidebarActions, SidebarSectionId } from "./sidebar-actions.ts"
import { SidebarListStatus } from "./sidebar-list-status.tsx"
import type { SidebarLists, SidebarNavRow } from "./sidebar-nav-model.ts"
import { SidebarSection, sidebarSectionsExpandedAtom } from "./sidebar-section.tsx"
import { ThreadRow } from "./thread-row.tsx"

const RenameDialog = dialogOnDemand(async () => (await import("#design-system/dialogs/rename-dialog.tsx")).RenameDialog)

interface Props extends Omit<SidebarLists, "isLoading"> {
  readonly actions: SidebarActions
  readonly onOpen: (threadId: string, section: SidebarSectionId) => void
}

/** "Pinned" and "Recents", with the actions for each thread. */
export const ThreadLists = ({ pinned, recents, navListStatus, actions, onOpen }: Props) => {
  const { renderThreadActions, onRenameThread, onMoveThread, onDeleteThread } = actions
  const [expanded, setExpanded] = useAtom(sidebarSectionsExpandedAtom)
  const [renaming, setRenaming] = useState<ThreadNavRow | null>(null)
  const pinnedList = useRef<HTMLUListElement>(null)
  const recentsList = useRef<HTMLUListElement>(null)
  const recentsHeading = useRef<HTMLButtonElement>(null)
  const rememberRemovedRow = useFocusAfterRowRemoval(recentsHeading)

  const openRow = useCallback((row: ThreadNavRow, section: SidebarSectionId) => onOpen(row.id, section), [onOpen])

  const renderMenu = useCallback(
    (row: ThreadNavRow, section: SidebarSectionId, trigger: ReactElement) => {
      const beforeRemoval = () => rememberRemovedRow((section === "pinned" ? pinnedList : recentsList).current, row.id)
      return renderThreadActions?.({
        threadId: row.id,
        threadTitle: row.title,
        trigger,
        onPin: beforeRemoval, // It moves to the other section.
        onRename: () => setRenaming(row),
        onMove: () => onMoveThread?.(row.id, row.title),
        onDelete: () => {
          beforeRemoval()
          onDeleteThread?.(row.id)
        },
      })
    },
    [renderThreadActions, onMoveThread, onDeleteThread, rememberRemovedRow],
  )

  const threadRow = (row: ThreadNavRow, section: SidebarSectionId) => (
    <ThreadRow
      key={row.id}
      row={row}
      section={section}
      onOpen={openRow}
      renderMenu={renderThreadActions && renderMenu}
    />
  )

  const pinnedRow = (row: SidebarNavRow) =>
    row.kind === "thread" ? threadRow(row, "pinned") : <li key={`${row.kind}:${row.id}`}>{row.content}</li>

  const sectionState = (section: SidebarSectionId) => ({
    expanded: expanded[section],
    onToggle: () => setExpanded((flags) => ({ ...flags, [section]: !flags[section] })),
  })

  return (
    <>
      {pinned.length > 0 && (
        <SidebarSection label="Pinned" {...sectionState("pinned")}>
          <ul ref={pinnedList} className="flex flex-col gap-0.5">
            {pinned.map(pinnedRow)}
          </ul>
        </SidebarSection>
      )}
      <SidebarSection label="Recents" headerRef={recentsHeading} {...sectionState("recents")}>
        <LongList listRef={recentsList} className="gap-0.5" rows={recents} rowStep={2.125}>
          {(row) => threadRow(row, "recents")}
        </LongList>
        <SidebarListStatus status={navListStatus} />
      </SidebarSection>
      <RenameDialog
        open={renaming !== null}
        onOpenChange={() => setRenaming(null)}
        itemId={renaming?.id}
        currentName={renaming?.title ?? ""}
        entityLabel="Thread"
        onConfirm={(name) => renaming && onRenameThread(renaming.id, name)}
      />
    </>
  )
}
