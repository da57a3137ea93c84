/*
 * Picks what an automation's URL shows from one lookup: the caller's not-found view, a load error,
 * a loading block or the detail view. The rest of the lookup's fields go on to the view, where
 * they describe a refresh of content that is already there.
 */
import type { ReactNode } from "react"
import { PageColumn } from "#web/base/layout/page-column.tsx"
import { logRejection } from "#web/base/log-rejection.ts"
import { LoadErrorState, LoadingBlock } from "../load-states.tsx"
import { useDeleteAutomation, useLeaveDeletedAutomation } from "../removal/use-delete-automation.ts"
import { useAutomationLookup } from "../summaries/use-automation-lookup.ts"
import { AutomationDetailView } from "./automation-detail-view.tsx"

interface Props {
  readonly automationId: string
  /** The app's view for a URL that leads nowhere. */
  readonly notFound: ReactNode
}

/** Mount it anew for another automation. */
export const AutomationDetailPage = ({ automationId, notFound }: Props) => {
  const { absent, summary, ...read } = useAutomationLookup(automationId)
  const isLeaving = useLeaveDeletedAutomation(automationId)
  const deleteAutomation = useDeleteAutomation()

  if (absent) return notFound
  if (!summary) {
    // While a retry is in flight the loading block replaces the error, so pressing retry has a
    // visible effect.
    return read.failed && !read.isRefreshing ? (
      <>
        <h1 className="sr-only">Automation</h1>
        <LoadErrorState
          message="Couldn't load this automation"
          className="min-h-[70dvh] justify-center"
          onRetry={read.retry}
        />
      </>
    ) : (
      <LoadingBlock label="Loading the automation" size="lg" className="min-h-[70dvh]" />
    )
  }
  // A disabled fieldset disables the native form controls inside it, so their actions can't start
  // again on an automation that is being left. Fieldsets have a minimum width of their content by
  // default, which min-w-0 lifts.
  return (
    <PageColumn>
      <fieldset disabled={isLeaving} className="min-w-0">
        <AutomationDetailView
          summary={summary}
          {...read}
          onDelete={(doomed) => logRejection(deleteAutomation(doomed), "Deleting an automation")}
        />
      </fieldset>
    </PageColumn>
  )
}
