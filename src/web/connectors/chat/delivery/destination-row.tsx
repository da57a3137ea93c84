import type { ReactNode } from "react"
import { RadioDot } from "#design-system/controls/picker-marks.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { FOCUS_RING_INSET } from "#design-system/styles/shared-classes.ts"

interface Props {
  readonly selected: boolean
  readonly disabled?: boolean
  readonly onSelect: () => void
  readonly icon?: string
  readonly trailing?: ReactNode
  readonly children: ReactNode
}

export const DestinationRow = ({ selected, disabled = false, onSelect, icon, trailing, children }: Props) => (
  <button
    type="button"
    aria-pressed={selected}
    disabled={disabled}
    className={cn(
      "flex h-8 w-full shrink-0 items-center gap-2 rounded px-2 text-start type-label transition-colors disabled:opacity-45",
      selected ? "bg-selected" : "enabled:hover:bg-secondary-hover",
      FOCUS_RING_INSET,
    )}
    onClick={onSelect}
  >
    <RadioDot selected={selected && !disabled} />
    {icon && <Icon icon={icon} className="ml-1 text-muted-foreground" />}
    <span className="min-w-0 flex-1 truncate py-1">{children}</span>
    {trailing && <span className="type-micro">{trailing}</span>}
  </button>
)
