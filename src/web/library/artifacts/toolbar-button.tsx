import { Button, type ButtonProps } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { Tooltip, TooltipContent, TooltipTrigger } from "#design-system/menus/tooltip.tsx"

interface ToolbarButtonProps extends ButtonProps {
  readonly icon: string
  /** The tooltip, and the accessible name unless there is an `aria-label`. */
  readonly label: string
}

/** An icon button in the header of an artifact, or on its card. */
export const ToolbarButton = ({ icon, label, ...props }: ToolbarButtonProps) => (
  <Tooltip>
    <TooltipTrigger asChild>
      <Button type="button" variant="ghost" size="icon" aria-label={label} {...props}>
        <Icon icon={icon} />
      </Button>
    </TooltipTrigger>
    <TooltipContent side="bottom">{label}</TooltipContent>
  </Tooltip>
)
