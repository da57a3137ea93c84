import type { KeyboardEvent, ReactNode, SyntheticEvent } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
  runAfterMenuCloses,
} from "#design-system/menus/dropdown-menu.tsx"

interface ActionsMenuProps {
  readonly label: string
  /** "row" is the small button at the end of a list's row. */
  readonly place: "row" | "toolbar"
  readonly icon?: string | undefined
  readonly children: ReactNode
}

const stop = (event: SyntheticEvent) => event.stopPropagation()

const IN_ROW = {
  size: "icon-sm",
  className: "text-muted-foreground",
  onClick: stop,
  onKeyDown: (event: KeyboardEvent) => void (["Enter", " "].includes(event.key) && stop(event)),
} as const

/** The menu of an artifact or of another entry. Its items are mounted only while it is open. */
export const ActionsMenu = ({ label, place, icon = "ph:dots-three-vertical", children }: ActionsMenuProps) => (
  <DropdownMenu modal={false}>
    <DropdownMenuTrigger asChild aria-label={label}>
      <Button variant="ghost" size="icon" {...(place === "row" && IN_ROW)}>
        <Icon icon={icon} />
      </Button>
    </DropdownMenuTrigger>
    <DropdownMenuContent align="end" className="min-w-40" onClick={stop}>
      {children}
    </DropdownMenuContent>
  </DropdownMenu>
)

export const RenameItem = ({ onSelect }: { readonly onSelect: () => void }) => (
  <DropdownMenuItem onSelect={runAfterMenuCloses(onSelect)}>
    <Icon icon="ph:pencil-simple" />
    Rename
  </DropdownMenuItem>
)
