import { RegistryContext, useAtomValue } from "@effect/atom-react"
import { use, useEffect, useMemo } from "react"
import type { AutomationId } from "#web/api/automations/automation-ids.ts"
import type { AutomationRun, AutomationRunList } from "#web/api/automations/automation-run.ts"
import { useCursorPages } from "#web/api/hooks/use-cursor-pages.ts"
import { useAutomationsEnabled } from "../automations-switch.ts"
import { applyEndingToRun, automationRunEndingsAtom } from "../live/run-endings.ts"
import { automationRunsReader } from "./automation-runs-reader.ts"

const toPage = ({ nextCursor, runs }: AutomationRunList) => ({ items: runs, nextCursor: nextCursor ?? null })

const keyOf = ({ id }: AutomationRun) => id

/** Newest first, with live endings applied. */
export const useAutomationRuns = (automationId: AutomationId) => {
  const registry = use(RegistryContext)
  const reader = automationRunsReader(automationId)
  const isEnabled = useAutomationsEnabled()
  const list = useCursorPages(isEnabled ? reader.read : null, {
    toPage,
    keyOf,
    fetchPage: reader.next,
    // A reload covers the runs that were shown when it began, but not a page that was loaded meanwhile.
    afterRefresh: "join",
  })

  useEffect(() => {
    if (!isEnabled) return
    // The cached answer lacks the pages loaded after it, and the runs that ended while no view was mounted.
    if (!registry.get(reader.read).waiting) registry.refresh(reader.read)
  }, [registry, reader, isEnabled])

  const { data, error, items } = list
  useEffect(() => {
    registry.update(reader.shownRuns, (shown) => (items.length >= shown.length ? items : shown))
  }, [registry, reader, items])

  const endings = useAtomValue(automationRunEndingsAtom)
  const readAt = data?.readAt ?? 0
  return {
    runs: useMemo(() => items.map((run) => applyEndingToRun(run, endings, readAt)), [items, endings, readAt]),
    isLoading: list.isLoading,
    failed: error !== null && data === undefined,
    refreshFailed: error !== null && data !== undefined,
    retry: list.refresh,
    hasMore: list.hasMore,
    isLoadingMore: list.isLoadingMore,
    loadMoreFailed: list.loadMoreFailed,
    loadMore: list.loadMore,
  }
}
