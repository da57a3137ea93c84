import { type ReactNode, useState } from "react"
import { Button, type ButtonProps } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuTrigger,
} from "#design-system/menus/dropdown-menu.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { VIEWER_ROLE } from "./share-rules.ts"

interface ChoiceMenuProps extends Omit<ButtonProps, "value"> {
  /** What the button shows. */
  readonly value: ReactNode
  readonly align: "start" | "end"
}

/**
 * A choice disables the button while it is saved, just when the closing menu hands the focus back. So the button is
 * only `aria-disabled`, and stays able to take it.
 */
export const ChoiceMenu = ({ value, align, disabled = false, className, children, ...button }: ChoiceMenuProps) => {
  const [open, setOpen] = useState(false)
  return (
    <DropdownMenu open={open} onOpenChange={(next) => setOpen(next && !disabled)}>
      <DropdownMenuTrigger asChild>
        <Button
          aria-disabled={disabled || undefined}
          className={cn("px-3 aria-disabled:pointer-events-none aria-disabled:opacity-45", className)}
          {...button}
        >
          {value}
          <Icon icon="ph:caret-down" width={12} className="ml-auto text-muted-foreground" />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align={align} className="min-w-[max(11rem,var(--radix-dropdown-menu-trigger-width))]">
        {children}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

/** The only role that there is. */
export const ViewerRoleChoice = () => (
  <DropdownMenuRadioGroup value={VIEWER_ROLE}>
    <DropdownMenuRadioItem value={VIEWER_ROLE}>Viewer</DropdownMenuRadioItem>
  </DropdownMenuRadioGroup>
)
