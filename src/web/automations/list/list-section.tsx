import { type ReactNode, useId } from "react"
import { Icon } from "#design-system/icons/icon.tsx"
import { Badge } from "#design-system/status/badge.tsx"

export const LIST_CLASSES = "-mx-3 mt-1 flex flex-col gap-0.5"
export const ROW_CLASSES = "flex min-h-14 w-full items-center gap-3 rounded px-3 py-2 text-start transition-colors"
export const ROW_DETAIL_CLASSES = "line-clamp-2 type-helper text-muted-foreground"

export const RowTile = ({ icon }: { readonly icon: string }) => (
  <span className="grid size-8 shrink-0 place-items-center rounded bg-icon-plate text-secondary-foreground @max-md:hidden">
    <Icon icon={icon} />
  </span>
)

interface Props {
  readonly title: string
  readonly count: number
  readonly children: ReactNode
}

export const ListSection = ({ title, count, children }: Props) => {
  const headingId = useId()
  return (
    <section aria-labelledby={headingId} className="mt-8">
      <div className="flex items-center gap-2 border-b border-border-subtle pb-2">
        <h2 id={headingId} className="type-title">
          {title}
        </h2>
        <Badge variant="secondary" className="rounded-full py-px tabular-nums">
          {count}
        </Badge>
      </div>
      {children}
    </section>
  )
}
