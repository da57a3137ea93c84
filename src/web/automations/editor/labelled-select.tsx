import { type ReactNode, useId } from "react"
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuFieldTrigger,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
} from "#design-system/menus/dropdown-menu.tsx"
import { cn } from "#design-system/styles/cn.ts"

interface FieldProps {
  readonly label: string
  readonly disabled: boolean
  readonly placeholder?: string
  readonly hideLabel?: boolean
}

interface MenuFieldProps extends FieldProps {
  readonly valueLabel: string | undefined
  /** The menu's items. */
  readonly children: ReactNode
}

export const LabelledMenuField = ({ label, hideLabel, valueLabel, children, ...trigger }: MenuFieldProps) => {
  const labelId = useId()
  return (
    <div className="flex min-w-0 flex-col gap-1.5">
      <span id={labelId} className={cn("type-label text-foreground", hideLabel && "sr-only")}>
        {label}
      </span>
      <DropdownMenu>
        <DropdownMenuFieldTrigger aria-labelledby={labelId} {...trigger}>
          {valueLabel}
        </DropdownMenuFieldTrigger>
        <DropdownMenuContent align="start" className="min-w-(--radix-dropdown-menu-trigger-width)">
          {children}
        </DropdownMenuContent>
      </DropdownMenu>
    </div>
  )
}

export interface SelectItem<Value extends string> {
  readonly value: Value
  readonly label: string
  /** Disables the item, and says why under its label. */
  readonly unavailable?: string | undefined
}

interface Props<Value extends string> extends FieldProps {
  readonly value: Value | undefined
  readonly items: ReadonlyArray<SelectItem<Value>>
  /** Not called for the item that is already chosen. */
  readonly onValueChange?: (value: Value) => void
}

export const LabelledSelect = <Value extends string>({ value, items, onValueChange, ...field }: Props<Value>) => (
  <LabelledMenuField valueLabel={items.find((item) => item.value === value)?.label} {...field}>
    <DropdownMenuRadioGroup value={value ?? ""}>
      {items.map((item) => (
        <DropdownMenuRadioItem
          key={item.value}
          value={item.value}
          disabled={item.unavailable !== undefined}
          onSelect={() => item.value !== value && onValueChange?.(item.value)}
        >
          <span className="flex flex-col gap-1">
            {item.label}
            {item.unavailable && <span className="type-micro whitespace-normal">{item.unavailable}</span>}
          </span>
        </DropdownMenuRadioItem>
      ))}
    </DropdownMenuRadioGroup>
  </LabelledMenuField>
)
