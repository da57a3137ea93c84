import type { ReactNode } from "react"
import { Icon } from "../icons/icon.tsx"
import { DropdownMenuItem, DropdownMenuSeparator, runAfterMenuCloses } from "./dropdown-menu.tsx"

interface Props {
  /** Called once the menu has closed, so that a dialog can take the focus. */
  readonly onSelect: () => void
  readonly children?: ReactNode
}

/** The last entry of an item's menu, set apart from the harmless ones. */
export const DeleteMenuItem = ({ onSelect, children = "Delete" }: Props) => (
  <>
    <DropdownMenuSeparator />
    <DropdownMenuItem destructive onSelect={runAfterMenuCloses(onSelect)}>
      <Icon icon="ph:trash" />
      {children}
    </DropdownMenuItem>
  </>
)
