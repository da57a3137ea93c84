import { useId, useState } from "react"
import { DeleteMenuItem } from "../menus/delete-menu-item.tsx"
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuFieldTrigger,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
} from "../menus/dropdown-menu.tsx"
import { Icon } from "../icons/icon.tsx"

const Choices = ({
  names,
  value,
  onChange,
}: {
  readonly names: ReadonlyArray<string>
  readonly value: string
  readonly onChange: (value: string) => void
}) => (
  <DropdownMenuRadioGroup value={value} onValueChange={onChange}>
    {names.map((name) => (
      <DropdownMenuRadioItem key={name} value={name}>
        {name}
      </DropdownMenuRadioItem>
    ))}
  </DropdownMenuRadioGroup>
)

interface ThreadMenuItemsProps {
  readonly onRename?: () => void
  readonly onDelete?: () => void
  /** Holds the submenu open. */
  readonly isUnfolded?: boolean
}

export const ThreadMenuItems = ({ onRename, onDelete, isUnfolded }: ThreadMenuItemsProps) => {
  const [workspace, setWorkspace] = useState("Pellowby")
  return (
    <>
      <DropdownMenuItem>
        <Icon icon="ph:push-pin" />
        Pin
      </DropdownMenuItem>
      <DropdownMenuItem onSelect={() => onRename?.()}>
        <Icon icon="ph:pencil-simple" />
        Rename
      </DropdownMenuItem>
      <DropdownMenuSub {...(isUnfolded && { open: true })}>
        <DropdownMenuSubTrigger>
          <Icon icon="ph:folder" />
          Move to workspace
        </DropdownMenuSubTrigger>
        <DropdownMenuSubContent>
          <DropdownMenuLabel>Workspaces</DropdownMenuLabel>
          <Choices names={["Pellowby", "Quennby", "Vessim"]} value={workspace} onChange={setWorkspace} />
        </DropdownMenuSubContent>
      </DropdownMenuSub>
      <DropdownMenuItem disabled>
        <Icon icon="ph:export" />
        Share
      </DropdownMenuItem>
      <DeleteMenuItem onSelect={() => onDelete?.()} />
    </>
  )
}

export const RecordingModeField = () => {
  const labelId = useId()
  const [mode, setMode] = useState("")
  return (
    <div className="flex flex-col gap-1.5">
      <span id={labelId} className="type-label">
        Recording mode
      </span>
      <DropdownMenu>
        <DropdownMenuFieldTrigger aria-labelledby={labelId} placeholder="Choose a mode">
          {mode}
        </DropdownMenuFieldTrigger>
        <DropdownMenuContent align="start" className="w-(--radix-dropdown-menu-trigger-width)">
          <Choices names={["Notetaker", "Call participant", "Don't record"]} value={mode} onChange={setMode} />
        </DropdownMenuContent>
      </DropdownMenu>
    </div>
  )
}
