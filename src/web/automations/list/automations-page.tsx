import { useState } from "react"
import { PageColumn } from "#web/base/layout/page-column.tsx"
import { useDataSourceConnections } from "#web/connectors/data-sources/use-data-source-connections.ts"
import type { readStatus } from "../client/automation-queries.ts"
import { useAutomationTemplates } from "../client/use-automation-templates.ts"
import { AutomationModal } from "../editor/automation-modal-on-demand.ts"
import type { AutomationFormMode } from "../editor/form-state.ts"
import { formLeftOpen } from "../editor/kept-form.ts"
import { useAutomationLiveSync } from "../live/use-automation-live-sync.ts"
import { LoadErrorState, LoadingBlock, RefreshFailedNotice } from "../load-states.tsx"
import { useAutomationSummaries } from "../summaries/use-automation-summaries.ts"
import { CreatedByYouSection } from "./created-by-you-section.tsx"
import { AutomationSortMenu, NewAutomationButton } from "./list-controls.tsx"
import type { AutomationSort } from "./sort-automations.ts"
import { TemplatesSection } from "./templates-section.tsx"

const BLANK: AutomationFormMode = { kind: "blank" }

/** Once a list has been shown, also an empty one, a failure no longer replaces it. */
const useShownOnce = (count: number, { failed, isLoading, isRefreshing }: ReturnType<typeof readStatus>): boolean => {
  const [wasShown, setShown] = useState(false)
  const isShown = wasShown || count > 0 || isRefreshing || (!isLoading && !failed)
  if (isShown !== wasShown) setShown(true)
  return isShown
}

export const AutomationsPage = () => {
  useAutomationLiveSync()
  const own = useAutomationSummaries()
  const builtIn = useAutomationTemplates()
  const connections = useDataSourceConnections()
  const [sort, setSort] = useState<AutomationSort>("next_run")
  const [editor, setEditor] = useState((): { readonly open: boolean; readonly mode: AutomationFormMode } => {
    const left = formLeftOpen()
    return left && left.kind !== "edit" ? { open: true, mode: left } : { open: false, mode: BLANK }
  })
  const openBlank = () => setEditor({ open: true, mode: BLANK })

  const areOwnShown = useShownOnce(own.summaries.length, own)
  const areTemplatesShown = useShownOnce(builtIn.templates.length, builtIn)
  const isLoading = own.isLoading || builtIn.isLoading
  const hasContent = !isLoading && areOwnShown && areTemplatesShown
  const connectionsFailed = connections.statusUnconfirmed && !connections.isLoading
  const retry = () => {
    own.retry()
    builtIn.retry()
    if (connectionsFailed) connections.refresh()
  }

  return (
    <PageColumn>
      <div className="flex flex-wrap items-center justify-between gap-x-4 gap-y-3">
        <h1 className="type-greeting">Automations</h1>
        {hasContent && (
          <div className="flex gap-2">
            <AutomationSortMenu value={sort} onChange={setSort} />
            <NewAutomationButton onPress={openBlank} />
          </div>
        )}
      </div>
      {isLoading && <LoadingBlock label="Loading automations" className="mt-8" />}
      {!isLoading && !hasContent && (
        <LoadErrorState message="Couldn't load automations" className="mt-8" onRetry={retry} />
      )}
      {hasContent && (
        <>
          {(own.failed || builtIn.failed || connectionsFailed) && (
            <RefreshFailedNotice className="mt-2" onRetry={retry} />
          )}
          <CreatedByYouSection summaries={own.summaries} sort={sort} onNewAutomation={openBlank} />
          <TemplatesSection
            templates={builtIn.templates}
            summaries={own.existing}
            deleting={own.deleting}
            isRefreshing={own.isRefreshing}
            refresh={own.retry}
            onOpenModal={(template) => setEditor({ open: true, mode: { kind: "template", template } })}
          />
        </>
      )}
      <AutomationModal {...editor} onOpenChange={(open) => setEditor((held) => ({ ...held, open }))} />
    </PageColumn>
  )
}
