import { useFreshRead } from "../client/use-fresh-read.ts"
import { useAutomationSummaries } from "./use-automation-summaries.ts"

/**
 * The summary for an id from a URL, also while its deletion is under way. The held list may be older than the
 * automation, so it is `absent` only after a fresh read. Mount the caller anew for another id.
 */
export const useAutomationLookup = (automationId: string) => {
  const { existing, failed, isLoading, isRefreshing, retry } = useAutomationSummaries()
  const summary = existing.find(({ automation }) => automation.id === automationId)
  const absent = useFreshRead(!summary && !failed, isLoading || isRefreshing, retry)
  return { summary, absent, failed, isRefreshing, retry }
}
