import { Button, type ButtonProps } from "#design-system/controls/button.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { Icon } from "#design-system/icons/icon.tsx"
import { OVERLAY_ICONS } from "../overlay-icons.ts"
import { TAKES_NO_FOCUS } from "../takes-no-focus.ts"

export const CardButton = ({ className, ...props }: ButtonProps) => (
  <Button
    variant="secondary"
    className={cn("shrink-0 px-3 type-compact-button", className)}
    {...TAKES_NO_FOCUS}
    {...props}
  />
)

export const DismissButton = ({ className, onClick }: Pick<ButtonProps, "className" | "onClick">) => (
  <Button variant="ghost" size="icon" aria-label="Dismiss" className={className} onClick={onClick} {...TAKES_NO_FOCUS}>
    <Icon icon={OVERLAY_ICONS.close} />
  </Button>
)
