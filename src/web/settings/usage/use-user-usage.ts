import { useCurrentUser } from "#web/account/current-user.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { UsageGroup } from "#web/api/usage/usage-group.ts"
import { usageExportFileName, type UsagePeriodQuery } from "#web/api/usage/usage.ts"
import { saveFile } from "#web/base/save-file.ts"

export const USAGE_EXPORT_URL_REVOKE_MS = 10_000

const requestExport = ApiClient.mutation(UsageGroup, "exportUsage")

const saveExport = async (period: UsagePeriodQuery) => {
  const blob = new Blob([await requestExport({ urlParams: period })], { type: "text/csv" })
  saveFile({ blob, filename: usageExportFileName(period) }, USAGE_EXPORT_URL_REVOKE_MS)
}

export const useUserUsage = (period: UsagePeriodQuery) => {
  const read = useQuery(useCurrentUser() && ApiClient.query(UsageGroup, "getUserUsage", { urlParams: period }))
  const csv = useWrite(saveExport)
  return {
    data: read.data,
    isLoading: read.isLoading || read.isRefreshing,
    error: read.error,
    exportUsage: (): void => void csv.run(period),
    isExporting: csv.isPending,
    exportError: csv.error === null ? null : "Failed to export usage data. Please try again.",
  }
}
