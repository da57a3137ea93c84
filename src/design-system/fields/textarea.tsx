import type { ComponentProps } from "react"
import { cn } from "../styles/cn.ts"
import { FIELD_STATES, INPUT_BASE_CLASSES } from "../styles/shared-classes.ts"

export const Textarea = ({ className, ...props }: ComponentProps<"textarea">) => (
  <textarea
    className={cn(INPUT_BASE_CLASSES, FIELD_STATES, "block h-auto py-2 placeholder:text-muted-foreground", className)}
    {...props}
  />
)
