/*
 * Shows the threads of the collapsed sidebar as a column of dots, pinned ones first, with the
 * titles in tooltips. Pinned and recent rows are merged into one list, and a click reports the
 * thread together with the section it came from.
 */
import { memo, useRef } from "react"
import { cn } from "#design-system/styles/cn.ts"
import type { ThreadNavRow } from "#web/threads/nav/thread-nav-rows.ts"
import { LongList } from "./long-list.tsx"
import { RailButton } from "./rail-button.tsx"
import type { SidebarSectionId } from "./sidebar-actions.ts"
import type { SidebarNavRow } from "./sidebar-nav-model.ts"
import { SidebarRailTooltip } from "./sidebar-rail-tooltip.tsx"

interface Props {
  readonly pinned: ReadonlyArray<SidebarNavRow>
  readonly recents: ReadonlyArray<ThreadNavRow>
  readonly onOpen: (threadId: string, section: SidebarSectionId) => void
}

interface RailThreadProps extends Pick<Props, "onOpen"> {
  readonly row: ThreadNavRow
  readonly section: SidebarSectionId
}

/**
 * The memo helps only while the caller keeps the identity of `row` and `onOpen`.
 */
const RailThread = memo(function RailThread({ row, section, onOpen }: RailThreadProps) {
  return (
    <li className="flex">
      <SidebarRailTooltip label={row.title}>
        <RailButton
          aria-label={row.unread ? `${row.title} Unread` : row.title}
          active={row.active}
          onClick={() => onOpen(row.id, section)}
        >
          <span className={cn("size-2 rounded-full", row.unread ? "bg-primary" : "border border-current")} />
        </RailButton>
      </SidebarRailTooltip>
    </li>
  )
})

export const CollapsedThreadRail = ({ pinned, recents, onOpen }: Props) => {
  const listRef = useRef<HTMLUListElement>(null)
  // Pinned rows of other kinds are left out. The set holds the row objects themselves, so the
  // section is later found by identity, not by id.
  const pinnedThreads = new Set<ThreadNavRow>(pinned.filter((row) => row.kind === "thread"))
  // A thread must not be in both lists under the same id, since the id is the React key.
  const rows = [...pinnedThreads, ...recents]
  // Without threads the divider disappears too.
  if (rows.length === 0) return null
  return (
    <div className="px-4">
      <div className="mx-1 my-3 h-px bg-border" />
      <LongList listRef={listRef} aria-label="Threads" className="gap-1" rows={rows} rowStep={2.25}>
        {(row) => (
          <RailThread key={row.id} row={row} section={pinnedThreads.has(row) ? "pinned" : "recents"} onOpen={onOpen} />
        )}
      </LongList>
    </div>
  )
}
