/*
 * Shows an automation's runs as a list that loads older pages while scrolling. `useAutomationRuns`
 * supplies the runs and the loading state; the list picks a full-size state or the rows, and each
 * row turns a run into labels. First-load, refresh and next-page failures are shown apart, so runs
 * already on screen stay there when a later request fails.
 */
import { useInfiniteScroll } from "#design-system/hooks/use-infinite-scroll.ts"
import { EmptyState } from "#design-system/status/empty-state.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { FOCUS_RING_INSET } from "#design-system/styles/shared-classes.ts"
import type { AutomationId, RunId } from "#web/api/automations/automation-ids.ts"
import type { AutomationRun } from "#web/api/automations/automation-run.ts"
import { isRunUnread, runStatusLabel, runTimeLabel } from "../labels/run-labels.ts"
import { InlineFailure, LoadErrorState, LoadingBlock, RefreshFailedNotice } from "../load-states.tsx"
import { UnreadDot } from "../sidebar/unread-dot.tsx"
import { useAutomationRuns } from "./use-automation-runs.ts"

interface RowProps {
  readonly run: AutomationRun
  readonly now: Date
  readonly current: boolean
  readonly dense: boolean
  readonly onOpen: ((runId: RunId) => void) | undefined
}

/**
 * The same classes go on the list item or on the button inside it, so both forms have the same
 * size. Without `onOpen` there is nothing to press or focus, and `current` has no effect.
 */
const AutomationRunRow = ({ run, now, current, dense, onOpen }: RowProps) => {
  const unread = isRunUnread(run)
  // The dot is placed for read runs too, with only a border, so the labels line up. The hidden
  // "Unread" text carries the state for screen readers.
  const classes = cn("relative flex w-full items-center gap-2.5 rounded px-3 text-start", dense ? "h-8" : "h-10")
  const content = (
    <>
      <UnreadDot unread={unread} className={cn(!unread && "border border-border-strong")} />
      {unread && <span className="sr-only">Unread</span>}
      <span className="min-w-0 flex-1 truncate type-label leading-5 tabular-nums">{runTimeLabel(run, now)}</span>
      <span className="shrink-0 type-helper text-muted-foreground">{runStatusLabel(run, now)}</span>
    </>
  )
  if (!onOpen) return <li className={classes}>{content}</li>
  return (
    <li>
      <button
        type="button"
        aria-current={current || undefined}
        className={cn(
          classes,
          "transition-colors",
          current ? "bg-selected" : "hover:bg-secondary-hover",
          FOCUS_RING_INSET,
        )}
        onClick={() => onOpen(run.id)}
      >
        {content}
      </button>
    </li>
  )
}

interface Props {
  readonly automationId: AutomationId
  readonly currentRunId?: RunId
  readonly onOpen?: (runId: RunId) => void
  readonly dense?: boolean
}

export const AutomationRunsList = ({ automationId, currentRunId, onOpen, dense = false }: Props) => {
  const list = useAutomationRuns(automationId)
  const { isLoadingMore, loadMore, loadMoreFailed, refreshFailed, retry, runs } = list
  // A failed page turns scrolling off, otherwise a visible sentinel could repeat the failing
  // request. Loading then goes on only through the retry button, which calls `loadMore` itself.
  const canLoadMore = list.hasMore && !isLoadingMore && !loadMoreFailed
  const { sentinelRef } = useInfiniteScroll(loadMore, canLoadMore)

  if (list.isLoading) return <LoadingBlock label="Loading runs" />
  if (list.failed) return <LoadErrorState message="Couldn't load runs" onRetry={retry} />
  // An empty list whose refresh failed goes on to the markup below, so the notice with its retry
  // is shown and not a claim that there are no runs.
  if (runs.length === 0 && !refreshFailed) {
    return <EmptyState icon="ph:clock-counter-clockwise" title="No runs yet. Runs show up here." className="py-10" />
  }

  // oxlint-disable-next-line react/purity -- labels are as of this render, and each read of the runs brings another
  const now = new Date()
  return (
    <>
      {refreshFailed && <RefreshFailedNotice onRetry={retry} />}
      <ul className={cn("-mx-3 flex flex-col", !dense && "gap-0.5")}>
        {runs.map((run) => (
          <AutomationRunRow
            key={run.id}
            run={run}
            now={now}
            current={run.id === currentRunId}
            dense={dense}
            onOpen={onOpen}
          />
        ))}
        {canLoadMore && <li ref={sentinelRef} aria-hidden className="h-px" />}
      </ul>
      {isLoadingMore && <LoadingBlock label="Loading more runs" size="sm" className="py-3" />}
      {loadMoreFailed && <InlineFailure message="Couldn't load runs" onRetry={loadMore} />}
    </>
  )
}
