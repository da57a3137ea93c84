import * as Primitive from "radix-ui/popover"
import type { ComponentProps } from "react"
import { cn } from "../styles/cn.ts"
import { FADE_IN_OUT, FLOATING_SURFACE } from "../styles/shared-classes.ts"

export const Popover = Primitive.Root
export const PopoverTrigger = Primitive.Trigger
export const PopoverAnchor = Primitive.Anchor

/** Inside a dialog the caller adds the class `z-dialog-menu`; the caller also gives the inner spacing. */
export const PopoverContent = ({ className, ...props }: ComponentProps<typeof Primitive.Content>) => (
  <Primitive.Portal>
    <Primitive.Content
      sideOffset={8}
      collisionPadding={8}
      className={cn("z-dropdown shadow-menu outline-hidden", FLOATING_SURFACE, FADE_IN_OUT, className)}
      {...props}
    />
  </Primitive.Portal>
)
