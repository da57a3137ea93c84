import { type ComponentProps, useRef } from "react"
import { Button } from "../controls/button.tsx"
import { cn } from "../styles/cn.ts"
import { Icon } from "../icons/icon.tsx"
import { FOCUS_RING } from "../styles/shared-classes.ts"
import { useHorizontalOverflow } from "../hooks/use-horizontal-overflow.ts"

export const SORT_DIRECTION_ICONS = { ascending: "ph:caret-up", descending: "ph:caret-down" } as const
export type SortDirection = keyof typeof SORT_DIRECTION_ICONS

const CELL_SPACING = "py-2 pr-3 align-middle last:pr-0"

interface Aligned {
  readonly align?: "start" | "end" | undefined
}

/** While the table is too wide, its scroller is a tab stop, so that the keyboard can scroll it; otherwise it is not in the way. */
export const DataTable = ({ className, ...props }: ComponentProps<"table">) => {
  const scrollerRef = useRef<HTMLDivElement>(null)
  const region = useHorizontalOverflow(scrollerRef) && {
    role: "region",
    tabIndex: 0,
    "aria-label": props["aria-label"],
    "aria-labelledby": props["aria-labelledby"],
  }
  return (
    <div
      ref={scrollerRef}
      className={cn("relative -mx-4 overflow-x-auto rounded px-4", region && FOCUS_RING)}
      {...region}
    >
      <table className={cn("w-full border-collapse text-start type-helper text-foreground", className)} {...props} />
    </div>
  )
}

export const TableHeader = (props: ComponentProps<"thead">) => <thead {...props} />

export const TableBody = ({ className, ...props }: ComponentProps<"tbody">) => (
  <tbody className={cn("[&>tr:last-child]:border-b-0", className)} {...props} />
)

export const TableRow = ({ className, ...props }: ComponentProps<"tr">) => (
  <tr className={cn("border-b border-border-subtle", className)} {...props} />
)

export const TableCell = ({ align = "start", className, ...props }: Omit<ComponentProps<"td">, "align"> & Aligned) => (
  <td className={cn(CELL_SPACING, align === "end" && "text-end tabular-nums", className)} {...props} />
)

export const TableMessageRow = ({
  colSpan,
  children,
  ...props
}: ComponentProps<"tr"> & { readonly colSpan: number }) => (
  <TableRow {...props}>
    <TableCell colSpan={colSpan} className="text-muted-foreground">
      {children}
    </TableCell>
  </TableRow>
)

export interface SortableHeaderCellProps extends Omit<ComponentProps<"th">, "align">, Aligned {
  readonly sort?: SortDirection | undefined
  /** Without it the column can't be sorted by a click. */
  readonly onSort?: (() => void) | undefined
}

export const SortableHeaderCell = ({
  align = "start",
  sort,
  onSort,
  className,
  children,
  ...props
}: SortableHeaderCellProps) => {
  const isEnd = align === "end"
  const layout = cn("inline-flex items-center gap-1 align-middle", isEnd && "flex-row-reverse")
  const content = (
    <>
      {children}
      {sort && <Icon icon={SORT_DIRECTION_ICONS[sort]} width={14} />}
    </>
  )
  return (
    <th
      scope="col"
      aria-sort={sort}
      className={cn(
        CELL_SPACING,
        "type-micro whitespace-nowrap text-muted-foreground",
        isEnd ? "text-end" : "text-start",
        className,
      )}
      {...props}
    >
      {onSort ? (
        <Button
          type="button"
          variant="ghost"
          size="sm"
          className={cn(layout, "-my-1 border-0 type-micro", isEnd ? "-mr-3" : "-ml-3")}
          onClick={() => onSort()}
        >
          {content}
        </Button>
      ) : (
        <span className={layout}>{content}</span>
      )}
    </th>
  )
}
