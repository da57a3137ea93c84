import * as Primitive from "radix-ui/collapsible"
import type { ComponentProps } from "react"
import { cn } from "../styles/cn.ts"

export const Collapsible = Primitive.Root
export const CollapsibleTrigger = Primitive.Trigger

/**
 * Its children are mounted only while it is open. An accordion keeps them mounted, so that find-in-page can reach them.
 */
export const CollapsibleContent = ({ className, ...props }: ComponentProps<typeof Primitive.Content>) => (
  <Primitive.Content
    className={cn(
      "overflow-hidden data-[state=closed]:animate-collapsible-up data-[state=open]:animate-collapsible-down",
      className,
    )}
    {...props}
  />
)
