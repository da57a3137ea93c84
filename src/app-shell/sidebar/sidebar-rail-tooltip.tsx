import type { ReactElement } from "react"
import { Tooltip, TooltipContent, TooltipTrigger } from "#design-system/menus/tooltip.tsx"

/** Names a button that shows only an icon. */
export const SidebarRailTooltip = ({
  label,
  children,
}: {
  readonly label: string
  readonly children: ReactElement
}) => (
  <Tooltip>
    <TooltipTrigger asChild>{children}</TooltipTrigger>
    <TooltipContent side="right">{label}</TooltipContent>
  </Tooltip>
)
