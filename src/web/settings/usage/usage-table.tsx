import { useId } from "react"
import {
  DataTable,
  SortableHeaderCell,
  TableBody,
  TableCell,
  TableHeader,
  TableRow,
} from "#design-system/lists/table.tsx"
import type { UsageTotals } from "#web/api/usage/usage.ts"
import { formatUsageCost, formatUsageCount } from "./usage-rules.ts"

/** Fixed, so that the figures of all tables line up. */
const FIGURE_COLUMN = "w-1/5"

interface Props {
  readonly title: string
  /** The heading of the first column. */
  readonly label: string
  readonly rows: ReadonlyArray<readonly [name: string, totals: UsageTotals]>
}

/** Nothing without rows. */
export const UsageTable = ({ title, label, rows }: Props) => {
  const headingId = useId()
  if (rows.length === 0) return null
  return (
    <section>
      <h3 id={headingId} className="mb-1 type-button">
        {title}
      </h3>
      <DataTable aria-labelledby={headingId}>
        <TableHeader>
          <TableRow>
            <SortableHeaderCell>{label}</SortableHeaderCell>
            {["Tokens", "Cost", "Requests"].map((column) => (
              <SortableHeaderCell key={column} align="end" className={FIGURE_COLUMN}>
                {column}
              </SortableHeaderCell>
            ))}
          </TableRow>
        </TableHeader>
        <TableBody>
          {rows.map(([name, { cost, requestCount, tokenCount }]) => (
            <TableRow key={name}>
              <TableCell className="wrap-anywhere">{name}</TableCell>
              <TableCell align="end">{formatUsageCount(tokenCount)}</TableCell>
              <TableCell align="end">{formatUsageCost(cost)}</TableCell>
              <TableCell align="end">{formatUsageCount(requestCount)}</TableCell>
            </TableRow>
          ))}
        </TableBody>
      </DataTable>
    </section>
  )
}
