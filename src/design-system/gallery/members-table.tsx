import { useState } from "react"
import { paginationPageList } from "../lists/pagination-page-list.ts"
import {
  Pagination,
  PaginationContent,
  PaginationEllipsis,
  PaginationItem,
  PaginationLink,
  PaginationNext,
  PaginationPrevious,
} from "../lists/pagination.tsx"
import {
  DataTable,
  SortableHeaderCell,
  TableBody,
  TableCell,
  TableHeader,
  TableMessageRow,
  TableRow,
} from "../lists/table.tsx"
import { Specimen } from "./specimen.tsx"

const MEMBERS = [
  { email: "ines@halvorn.example", role: "Member", calls: 128 },
  { email: "mara@halvorn.example", role: "Admin", calls: 96 },
  { email: "noor@halvorn.example", role: "Member", calls: 7 },
]
const PAGE_COUNT = 12

const Pages = () => {
  const [current, setCurrent] = useState(2)
  const places = paginationPageList(current, PAGE_COUNT).map((page, index) => ({
    page,
    key: page === "ellipsis" ? -index : page,
  }))
  return (
    <Pagination>
      <PaginationContent className="gap-0">
        <PaginationItem>
          <PaginationPrevious className="px-1.5" disabled={current === 1} onClick={() => setCurrent(current - 1)} />
        </PaginationItem>
        {places.map(({ page, key }) => (
          <PaginationItem key={key}>
            {page === "ellipsis" ? (
              <PaginationEllipsis className="size-7" />
            ) : (
              <PaginationLink className="size-7" isActive={page === current} onClick={() => setCurrent(page)}>
                {page}
              </PaginationLink>
            )}
          </PaginationItem>
        ))}
        <PaginationItem>
          <PaginationNext
            className="px-1.5"
            disabled={current === PAGE_COUNT}
            onClick={() => setCurrent(current + 1)}
          />
        </PaginationItem>
      </PaginationContent>
    </Pagination>
  )
}

export const MembersTable = () => {
  const [isDescending, setDescending] = useState(true)
  return (
    <Specimen title="Table and pages">
      <DataTable aria-label="Members" className="min-w-80">
        <TableHeader>
          <TableRow>
            <SortableHeaderCell>Member</SortableHeaderCell>
            <SortableHeaderCell>Role</SortableHeaderCell>
            <SortableHeaderCell
              align="end"
              sort={isDescending ? "descending" : "ascending"}
              onSort={() => setDescending(!isDescending)}
            >
              Calls
            </SortableHeaderCell>
          </TableRow>
        </TableHeader>
        <TableBody>
          {(isDescending ? MEMBERS : MEMBERS.toReversed()).map(({ email, role, calls }) => (
            <TableRow key={email}>
              <TableCell>{email}</TableCell>
              <TableCell>{role}</TableCell>
              <TableCell align="end">{calls}</TableCell>
            </TableRow>
          ))}
          <TableMessageRow colSpan={3}>No invitations are waiting.</TableMessageRow>
        </TableBody>
      </DataTable>
      <Pages />
    </Specimen>
  )
}
