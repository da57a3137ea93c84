/*
 * Renders the dropdown of actions for one thread: pin or unpin, rename, move and delete. The
 * caller brings the trigger element and the handlers for renaming, moving and deleting, while
 * pinning is done here through `useThreadPin`. Renaming and moving go through
 * `runAfterMenuCloses`; the delete handler is passed on as it is.
 */
import type { ReactElement } from "react"
import { DeleteMenuItem } from "#design-system/menus/delete-menu-item.tsx"
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
  runAfterMenuCloses,
} from "#design-system/menus/dropdown-menu.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { useThreadPin } from "./use-thread-pin.ts"

/** A component of its own, so that only an open menu follows its thread's pin. */
const PinItem = ({ threadId, onPin }: Pick<ThreadActionsMenuProps, "threadId" | "onPin">) => {
  const { pinned, setPinned } = useThreadPin(threadId)
  // The promise of `setPinned` can be dropped, because `useThreadPin` registers a toast for a
  // failed write. The wanted state is the opposite of the last rendered `pinned`.
  const toggle = () => {
    onPin?.()
    void setPinned(!pinned)
  }
  return (
    <DropdownMenuItem onSelect={toggle}>
      <Icon icon={pinned ? "ph:push-pin-slash" : "ph:push-pin"} />
      {pinned ? "Unpin" : "Pin"}
    </DropdownMenuItem>
  )
}

export interface ThreadActionsMenuProps {
  readonly threadId: string
  /** For a menu that is one of many in a list. */
  readonly threadTitle?: string | undefined
  readonly trigger: ReactElement
  readonly onRename: () => void
  readonly onMove: () => void
  readonly onDelete: () => void
  /** Called before the thread is pinned or unpinned. */
  readonly onPin?: (() => void) | undefined
  readonly onOpenChange?: ((open: boolean) => void) | undefined
  readonly align?: "start" | "end" | undefined
}

/**
 * An empty `threadTitle` counts as none, so the trigger is then labelled "Thread actions".
 * `onOpenChange` is spread in only when given, which keeps an explicit undefined out of the menu's
 * props.
 */
export const ThreadActionsMenu = ({
  threadId,
  threadTitle,
  trigger,
  onRename,
  onMove,
  onDelete,
  onPin,
  onOpenChange,
  align = "end",
}: ThreadActionsMenuProps) => (
  <DropdownMenu modal={false} {...(onOpenChange && { onOpenChange })}>
    <DropdownMenuTrigger asChild aria-label={threadTitle ? `Thread actions for ${threadTitle}` : "Thread actions"}>
      {trigger}
    </DropdownMenuTrigger>
    <DropdownMenuContent align={align} className="min-w-50">
      <PinItem threadId={threadId} onPin={onPin} />
      <DropdownMenuItem onSelect={runAfterMenuCloses(onRename)}>
        <Icon icon="ph:pencil-simple" />
        Rename
      </DropdownMenuItem>
      <DropdownMenuItem onSelect={runAfterMenuCloses(onMove)}>
        <Icon icon="ph:folder" />
        Move to workspace
      </DropdownMenuItem>
      <DeleteMenuItem onSelect={onDelete} />
    </DropdownMenuContent>
  </DropdownMenu>
)
