import { cn } from "#design-system/styles/cn.ts"
import { Icon } from "#design-system/icons/icon.tsx"
import { CurrentBadge, RadioDot } from "#design-system/controls/picker-marks.tsx"

interface OptionProps {
  readonly selected: boolean
  readonly isCurrent: boolean
  readonly onSelect: () => void
}

const OptionRow = ({ icon, name, selected, isCurrent, onSelect }: OptionProps & Record<"icon" | "name", string>) => (
  <label
    className={cn(
      "relative flex h-9 shrink-0 cursor-pointer items-center gap-2.5 rounded px-3 type-nav transition-colors",
      "ring-ring ring-inset has-focus-visible:ring-2",
      selected ? "bg-selected" : "hover:bg-secondary-hover",
    )}
  >
    <input type="radio" name="workspace" className="sr-only" checked={selected} onChange={onSelect} />
    <RadioDot selected={selected} />
    <Icon icon={icon} className="text-muted-foreground" />
    <span className="min-w-0 flex-1 truncate leading-5">{name}</span>
    {isCurrent && <CurrentBadge />}
  </label>
)

export const WorkspaceOptionRow = (props: OptionProps & { readonly name: string }) => (
  <OptionRow icon="ph:folder" {...props} />
)

export const NoWorkspaceOptionRow = (props: OptionProps) => (
  <OptionRow icon="ph:folder-dashed" name="No Workspace" {...props} />
)
