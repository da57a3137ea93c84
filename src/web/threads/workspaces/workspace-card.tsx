import { useId, useRef } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { Card } from "#design-system/layout/card.tsx"
import { DeleteMenuItem } from "#design-system/menus/delete-menu-item.tsx"
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
  runAfterMenuCloses,
} from "#design-system/menus/dropdown-menu.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { FOCUS_RING } from "#design-system/styles/shared-classes.ts"
import { TimeAgo } from "#web/account/time-ago.ts"
import type { WorkspaceWire } from "#web/api/workspaces/workspace.ts"

interface WorkspaceCardProps {
  readonly workspace: WorkspaceWire
  readonly onSelect: (id: string) => void
  readonly onRename: (id: string, name: string) => void
  readonly onDelete: (id: string) => void
}

export const WorkspaceCard = ({ workspace, onSelect, onRename, onDelete }: WorkspaceCardProps) => {
  const { id, name, lastActivityAt, threadCount } = workspace
  const detailsId = useId()
  const isMenuOpen = useRef(false)
  // A press outside closes the menu before its click arrives, and that click must not open the workspace.
  const pressClosesMenu = useRef(false)
  return (
    <Card className="group/card relative flex items-center gap-3 p-4 pr-12">
      <span className="flex size-10 shrink-0 items-center justify-center rounded bg-icon-plate text-muted-foreground">
        <Icon icon="ph:folder" width={20} />
      </span>
      <div className="flex min-w-0 flex-col gap-0.5">
        <p dir="auto" className="max-w-full self-start truncate type-button leading-5">
          {name}
        </p>
        <p id={detailsId} className="truncate type-helper text-muted-foreground">
          {threadCount} {threadCount === 1 ? "thread" : "threads"} · Last active <TimeAgo time={lastActivityAt} />
        </p>
      </div>
      <button
        type="button"
        title={name}
        aria-label={`Open workspace: ${name}`}
        aria-describedby={detailsId}
        className={cn("absolute inset-0 rounded transition-colors hover:bg-secondary-hover", FOCUS_RING)}
        onPointerDown={() => (pressClosesMenu.current = isMenuOpen.current)}
        onClick={({ detail }) => {
          const isByPointer = detail > 0
          if (!isMenuOpen.current && !(isByPointer && pressClosesMenu.current)) onSelect(id)
        }}
      />
      <DropdownMenu modal={false} onOpenChange={(open) => (isMenuOpen.current = open)}>
        <DropdownMenuTrigger asChild aria-label={`Workspace options: ${name}`}>
          <Button
            variant="ghost"
            size="icon"
            className="absolute inset-y-0 right-2.5 my-auto text-muted-foreground opacity-0 group-focus-within/card:opacity-100 group-hover/card:opacity-100 data-[state=open]:opacity-100 pointer-coarse:opacity-100"
          >
            <Icon icon="ph:dots-three-vertical" />
          </Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="end">
          <DropdownMenuItem onSelect={runAfterMenuCloses(() => onRename(id, name))}>
            <Icon icon="ph:pencil-simple" />
            Rename
          </DropdownMenuItem>
          <DeleteMenuItem onSelect={() => onDelete(id)} />
        </DropdownMenuContent>
      </DropdownMenu>
    </Card>
  )
}
