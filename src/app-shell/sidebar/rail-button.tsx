import { Button, type ButtonProps } from "#design-system/controls/button.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { FOCUS_RING_INSET } from "#design-system/styles/shared-classes.ts"

/** A navigation link in the collapsed sidebar. */
export const RailButton = ({ active, className, ...props }: ButtonProps & { readonly active: boolean }) => (
  <Button
    variant="ghost"
    size="icon"
    aria-current={active ? "page" : undefined}
    className={cn(
      "hover:text-primary",
      FOCUS_RING_INSET,
      active ? "bg-selected text-primary hover:bg-plate-hover" : "text-muted-foreground",
      className,
    )}
    {...props}
  />
)
