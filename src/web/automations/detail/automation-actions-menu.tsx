import { type ReactNode, useId } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { DeleteMenuItem } from "#design-system/menus/delete-menu-item.tsx"
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
  runAfterMenuCloses,
} from "#design-system/menus/dropdown-menu.tsx"
import type { AutomationSummary } from "#web/api/automations/automation.ts"
import { useAutomationPin } from "../client/use-automation-pin.ts"
import { isRunNowBlocked, type RunStart } from "./run-start.ts"

interface Props {
  readonly summary: AutomationSummary
  readonly runStart: RunStart | null
  readonly onRunNow: () => void
  readonly onEdit?: () => void
  readonly onDelete: () => void
  /** More items, which go above "Delete". */
  readonly children?: ReactNode
}

export const AutomationActionsMenu = ({ summary, runStart, onRunNow, onEdit, onDelete, children }: Props) => {
  const { pin, pinned, unpin } = useAutomationPin(summary)
  const isBlocked = isRunNowBlocked(summary, runStart)
  const noteId = useId()
  return (
    <DropdownMenu modal={false}>
      <DropdownMenuTrigger asChild>
        <Button variant="ghost" size="icon" aria-label="Automation actions">
          <Icon icon="ph:dots-three" width={20} />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="start" className="min-w-44">
        <DropdownMenuItem
          disabled={isBlocked}
          aria-label="Run now"
          aria-describedby={isBlocked ? noteId : undefined}
          className="items-start"
          onSelect={runAfterMenuCloses(onRunNow)}
        >
          <Icon icon="ph:play" />
          <span className="flex flex-col gap-1 pt-px">
            Run now
            {isBlocked && (
              <span id={noteId} className="type-micro">
                A run is in progress
              </span>
            )}
          </span>
        </DropdownMenuItem>
        <DropdownMenuItem onSelect={pinned ? unpin : pin}>
          <Icon icon={pinned ? "ph:push-pin-slash" : "ph:push-pin"} />
          {pinned ? "Unpin" : "Pin"}
        </DropdownMenuItem>
        {onEdit && (
          <DropdownMenuItem onSelect={runAfterMenuCloses(onEdit)}>
            <Icon icon="ph:pencil-simple" />
            Edit
          </DropdownMenuItem>
        )}
        {children}
        <DeleteMenuItem onSelect={onDelete} />
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
