import { useState } from "react"
import { PageControls } from "../lists/page-controls.tsx"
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
  return (
    <PageControls
      page={current}
      totalPages={PAGE_COUNT}
      onPageChange={setCurrent}
      onPrev={() => setCurrent(current - 1)}
      onNext={() => setCurrent(current + 1)}
    />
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
