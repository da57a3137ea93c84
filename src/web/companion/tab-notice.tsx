import type { ComponentProps } from "react"
import { cn } from "#design-system/styles/cn.ts"

/** Stands in a tab that has nothing to show, or nothing yet. */
export const TabNotice = ({ role = "status", className, ...props }: ComponentProps<"div">) => (
  <div
    role={role}
    className={cn(
      "flex flex-col items-center gap-3 px-6 py-14 text-center type-helper text-balance text-muted-foreground",
      className,
    )}
    {...props}
  />
)
