import { Button, type ButtonProps } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { Tooltip, TooltipContent, TooltipTrigger } from "#design-system/menus/tooltip.tsx"

export interface CardIconButtonProps extends ButtonProps {
  readonly icon: string
  readonly tooltip?: string | undefined
  readonly tooltipSide?: "top" | "bottom" | undefined
}

export const CardIconButton = ({ icon, tooltip, tooltipSide = "top", ...props }: CardIconButtonProps) => {
  const button = (
    <Button
      variant="ghost"
      size="icon-sm"
      className="size-7 text-muted-foreground aria-pressed:text-foreground"
      {...props}
    >
      <Icon icon={icon} />
    </Button>
  )
  if (tooltip === undefined) return button
  return (
    <Tooltip>
      <TooltipTrigger asChild>{button}</TooltipTrigger>
      <TooltipContent side={tooltipSide}>{tooltip}</TooltipContent>
    </Tooltip>
  )
}
