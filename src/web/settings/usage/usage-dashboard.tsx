import { useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { FieldNote } from "#design-system/fields/field-note.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { EmptyState } from "#design-system/status/empty-state.tsx"
import type { UsageStatsView } from "#web/api/usage/usage.ts"
import { formatUsageCost, formatUsageCount, lastThirtyDays } from "./usage-rules.ts"
import { UsageSpinner } from "./usage-spinner.tsx"
import { UsageTable } from "./usage-table.tsx"
import { useUserUsage } from "./use-user-usage.ts"

const NoUsage = () => <EmptyState icon="ph:chart-bar" title="No usage data for this period." className="m-auto" />

const ExportCsvButton = ({ isExporting, onClick }: { readonly isExporting: boolean; readonly onClick: () => void }) => (
  <Button type="button" variant="outline" disabled={isExporting} onClick={onClick}>
    <Icon icon="ph:download-simple" />
    {isExporting ? "Exporting…" : "Export CSV"}
  </Button>
)

const UsageStatCard = ({ label, value }: { readonly label: string; readonly value: string }) => (
  <div className="flex items-baseline justify-between gap-1 rounded border border-border px-4 py-3 sm:flex-col">
    <dt className="type-helper text-muted-foreground">{label}</dt>
    <dd className="type-section tabular-nums">{value}</dd>
  </div>
)

const UsageBreakdown = ({ byModel, byOperation }: UsageStatsView) => {
  const [models, operations] = [Object.entries(byModel), Object.entries(byOperation)]
  if (models.length + operations.length === 0) return <NoUsage />
  return (
    <>
      <UsageTable title="By Model" label="Model" rows={models} />
      <UsageTable title="By Operation" label="Operation" rows={operations} />
    </>
  )
}

export const UsageDashboard = () => {
  const [period] = useState(() => lastThirtyDays(new Date()))
  const { data, isLoading, error, exportUsage, isExporting, exportError } = useUserUsage(period)
  if (isLoading) return <UsageSpinner />
  if (error !== null) {
    return (
      <FieldNote isError className="m-auto">
        Failed to load usage data. Please try again.
      </FieldNote>
    )
  }
  if (!data || data.totalRequests === 0) return <NoUsage />

  const days = Object.values(data.byDate).toSorted((one, other) => one.date.localeCompare(other.date))
  return (
    <div className="flex flex-col gap-6">
      {/* The padding keeps the button clear of the dialog's close button. */}
      <div className="flex items-center gap-3 max-sm:flex-wrap md:-mt-1 md:pr-5">
        <h2 className="mr-auto shrink-0 type-section">Usage Summary</h2>
        {exportError && (
          <FieldNote isError className="max-sm:order-last max-sm:w-full">
            {exportError}
          </FieldNote>
        )}
        <ExportCsvButton isExporting={isExporting} onClick={exportUsage} />
      </div>
      <dl className="grid gap-3 sm:grid-cols-3">
        <UsageStatCard label="Total Tokens" value={formatUsageCount(data.totalTokens)} />
        <UsageStatCard label="Total Cost" value={formatUsageCost(data.totalCost)} />
        <UsageStatCard label="Total Requests" value={formatUsageCount(data.totalRequests)} />
      </dl>
      <UsageBreakdown {...data} />
      <UsageTable title="Daily Breakdown" label="Date" rows={days.map((day) => [day.date, day])} />
    </div>
  )
}
