import type { ComponentProps, ReactNode } from "react"
import { cn } from "../styles/cn.ts"
import { hasDisplayContent } from "../content/has-display-content.ts"
import { Icon } from "../icons/icon.tsx"

export interface EmptyStateProps extends Omit<ComponentProps<"div">, "title"> {
  /** An icon's name. */
  readonly icon: string
  /** A heading, where this takes the place of a whole page. */
  readonly title: ReactNode
  readonly description?: ReactNode
}

/** Shown in place of a list that has no entries yet. Its child is the next step: one outlined button. */
export const EmptyState = ({ icon, title, description, className, children, ...props }: EmptyStateProps) => (
  <div className={cn("flex flex-col items-center p-6 text-center", className)} {...props}>
    <Icon icon={icon} width={24} className="text-muted-foreground" />
    <div className="mt-3 type-title text-foreground">{title}</div>
    {hasDisplayContent(description) && (
      <p className="mt-1 max-w-sm type-helper text-balance text-muted-foreground">{description}</p>
    )}
    {hasDisplayContent(children) && <div className="mt-4">{children}</div>}
  </div>
)
