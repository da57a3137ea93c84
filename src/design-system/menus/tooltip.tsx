import * as Primitive from "radix-ui/tooltip"
import type { ComponentProps } from "react"
import { cn } from "../styles/cn.ts"
import { FADE_IN_OUT, FLOATING_SURFACE } from "../styles/shared-classes.ts"

/** Sent on the document by every tooltip that opens; the others close when they hear it. */
export const TOOLTIP_OPEN_EVENT = "tooltip.open"

export const TooltipProvider = (props: ComponentProps<typeof Primitive.Provider>) => (
  <Primitive.Provider delayDuration={300} {...props} />
)

export const Tooltip = Primitive.Root
export const TooltipTrigger = Primitive.Trigger

export const TooltipContent = ({ className, ...props }: ComponentProps<typeof Primitive.Content>) => (
  <Primitive.Portal>
    <Primitive.Content
      sideOffset={6}
      collisionPadding={8}
      className={cn("z-tooltip max-w-xs px-2 py-1 type-compact shadow-menu", FLOATING_SURFACE, FADE_IN_OUT, className)}
      {...props}
    />
  </Primitive.Portal>
)
