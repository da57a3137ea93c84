import type { ReactNode } from "react"
import { cn } from "../styles/cn.ts"

/** The margins and width of every page that the sidebar lists, so that the heading stays in place between them. */
export const PageColumn = ({ className, children }: { readonly className?: string; readonly children: ReactNode }) => (
  <div className={cn("px-5 py-8 md:px-10 md:py-14", className)}>
    <div className="@container mx-auto max-w-page">{children}</div>
  </div>
)
