import type { ComponentProps, ReactElement } from "react"
import { cn } from "../styles/cn.ts"
import { FOCUS_RING, FOCUS_RING_INSET } from "../styles/shared-classes.ts"

const VARIANTS = {
  default: {
    row: ["hover:bg-secondary-hover", FOCUS_RING],
    icon: "text-muted-foreground group-hover/item:text-primary",
  },
  active: { row: ["bg-selected", FOCUS_RING_INSET], icon: "text-primary" },
}

export interface ListItemProps extends ComponentProps<"button"> {
  readonly variant?: keyof typeof VARIANTS | undefined
  readonly icon?: ReactElement | undefined
}

/** A row of a navigation list. */
export const ListItem = ({ variant = "default", icon, className, children, ...props }: ListItemProps) => (
  <button
    type="button"
    data-variant={variant}
    className={cn(
      "group/item flex h-8 w-full shrink-0 items-center gap-2.5 rounded px-2.5 py-2 text-start type-nav text-foreground transition-colors",
      "disabled:pointer-events-none disabled:opacity-45",
      VARIANTS[variant].row,
      className,
    )}
    {...props}
  >
    {icon && <span className={cn("flex shrink-0 transition-colors", VARIANTS[variant].icon)}>{icon}</span>}
    {/* The type style's line height equals the font size, so truncation would clip descenders. */}
    <span className="min-w-0 flex-1 truncate leading-5">{children}</span>
  </button>
)
