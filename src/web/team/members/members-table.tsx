import { useState } from "react"
import { TextField } from "#design-system/fields/text-field.tsx"
import { Pagination, PaginationNext, PaginationPrevious } from "#design-system/lists/pagination.tsx"
import {
  DataTable,
  SortableHeaderCell,
  TableBody,
  TableCell,
  TableHeader,
  TableMessageRow,
  TableRow,
} from "#design-system/lists/table.tsx"
import { Skeleton } from "#design-system/status/skeleton.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { FOCUS_RING } from "#design-system/styles/shared-classes.ts"
import { COLUMN_CLASSES, MemberRow, type Viewer } from "./member-row.tsx"
import {
  MEMBER_TABLE_COLUMNS,
  type MemberColumn,
  type MemberSort,
  type MemberTableRow,
  nextSort,
  pageOfRows,
  searchMemberRows,
  sortMemberRows,
  visibleMemberRows,
} from "./member-rows.ts"

const COLUMN_COUNT = MEMBER_TABLE_COLUMNS.length + 1

interface HeadProps {
  readonly sort?: MemberSort | null
  readonly onSort?: (column: MemberColumn) => void
}

const MembersTableHead = ({ sort, onSort }: HeadProps) => (
  <TableHeader>
    <TableRow className="@max-md:flex @max-md:gap-3">
      {MEMBER_TABLE_COLUMNS.map(({ id, label }) => (
        <SortableHeaderCell
          key={id}
          className={cn("*:-mr-3", COLUMN_CLASSES[id])}
          sort={sort?.column === id ? sort.direction : undefined}
          onSort={onSort && (() => onSort(id))}
        >
          {label}
        </SortableHeaderCell>
      ))}
      <SortableHeaderCell>
        <span className="sr-only">Actions</span>
      </SortableHeaderCell>
    </TableRow>
  </TableHeader>
)

export const MembersTablePlaceholder = () => (
  <DataTable aria-label="Team members" aria-busy className="mt-12">
    <MembersTableHead />
    <TableBody>
      {[1, 2, 3].map((row) => (
        <TableRow key={row}>
          <TableCell colSpan={COLUMN_COUNT}>
            <div className="flex h-10 items-center gap-2">
              <Skeleton className="size-6 rounded-full" />
              <Skeleton className="h-4 flex-1" />
            </div>
          </TableCell>
        </TableRow>
      ))}
    </TableBody>
  </DataTable>
)

export const MembersTable = ({ rows, ...viewer }: Viewer & { readonly rows: ReadonlyArray<MemberTableRow> }) => {
  const [query, setQuery] = useState("")
  const [sort, setSort] = useState<MemberSort | null>(null)
  const [requestedPage, setRequestedPage] = useState(1)
  const found = searchMemberRows(sortMemberRows(visibleMemberRows(rows, viewer.viewerIsAdmin), sort), query)
  const { page, pageCount, rows: shown } = pageOfRows(found, requestedPage)
  // Or the table would jump back to the last page as soon as there are enough rows again.
  if (page !== requestedPage) setRequestedPage(page)

  return (
    <div className="flex flex-col gap-3">
      <TextField
        type="search"
        label="Search members"
        hideLabel
        placeholder="Search members"
        className="sm:max-w-xs"
        value={query}
        onChange={({ target }) => {
          setQuery(target.value)
          setRequestedPage(1)
        }}
      />
      <DataTable aria-label="Team members" className={cn("@max-md:block @max-md:*:block", FOCUS_RING)}>
        <MembersTableHead sort={sort} onSort={(column) => setSort(nextSort(sort, column))} />
        <TableBody>
          {shown.map((row) => (
            <MemberRow key={row.key} row={row} {...viewer} />
          ))}
          {shown.length === 0 && (
            <TableMessageRow colSpan={COLUMN_COUNT}>No members match your search.</TableMessageRow>
          )}
        </TableBody>
      </DataTable>
      <Pagination className="items-center justify-end gap-2">
        <PaginationPrevious disabled={page === 1} onClick={() => setRequestedPage(page - 1)} />
        <span aria-live="polite" className="type-helper text-muted-foreground tabular-nums">
          Page {page} of {pageCount}
        </span>
        <PaginationNext disabled={page === pageCount} onClick={() => setRequestedPage(page + 1)} />
      </Pagination>
    </div>
  )
}
