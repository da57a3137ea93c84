import { useNavigate } from "@tanstack/react-router"
import { Schema } from "effect"
import type { ReactNode } from "react"
import { Breadcrumbs } from "#design-system/layout/breadcrumbs.tsx"
import { AutomationId, RunId } from "#web/api/automations/automation-ids.ts"
import { runTimeLabel } from "#web/automations/labels/run-labels.ts"
import { useAutomationLiveSync } from "#web/automations/live/use-automation-live-sync.ts"
import { LoadErrorState, LoadingBlock } from "#web/automations/load-states.tsx"
import { useAutomationRunView } from "#web/automations/runs/use-automation-run-view.ts"
import { useAutomationLookup } from "#web/automations/summaries/use-automation-lookup.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { RunPageBody } from "./run-page-body.tsx"

interface Props<Automation = string, Run = string> {
  readonly automationId: Automation
  readonly runId: Run
  /** The app's view for a URL that leads nowhere. */
  readonly notFound: ReactNode
}

const KnownIdsPage = ({ automationId, runId, notFound }: Props<AutomationId, RunId>) => {
  const navigate = useNavigate()
  const view = useAutomationRunView(runId)
  useAutomationLiveSync(automationId)
  const { absent, summary, ...summaries } = useAutomationLookup(automationId)
  const { run } = view

  if (view.notFound || absent || (run && run.automationId !== automationId)) return notFound
  if (view.failed || (summaries.failed && !summaries.isRefreshing && !summary)) {
    const retry = () => {
      view.retry()
      summaries.retry()
    }
    return (
      <>
        <h1 className="sr-only">Automation run</h1>
        <LoadErrorState message="Couldn't load this run" className="m-auto" onRetry={retry} />
      </>
    )
  }
  if (!run || !summary) return <LoadingBlock label="Loading the run" size="lg" className="m-auto" />

  // oxlint-disable-next-line react/purity -- labels are as of this render, and each read of the run brings another
  const now = new Date()
  const { name } = summary.automation
  const time = runTimeLabel(run, now)
  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <header className="flex h-14 shrink-0 items-center border-b border-border-subtle px-5 md:px-6">
        <h1 className="sr-only">{`${name} · ${time}`}</h1>
        <Breadcrumbs
          items={[
            {
              label: name,
              onClick: () => logRejection(navigate({ to: "/automations/$automationId", params: { automationId } })),
            },
            { label: `Run · ${time}`, active: true, whole: true },
          ]}
        />
      </header>
      <RunPageBody key={run.id} automationName={name} run={run} now={now} />
    </div>
  )
}

const isAutomationId = Schema.is(AutomationId)
const isRunId = Schema.is(RunId)

/** Mount it anew for other ids. */
export const AutomationRunPage = ({ automationId, runId, notFound }: Props) =>
  isAutomationId(automationId) && isRunId(runId) ? (
    <KnownIdsPage automationId={automationId} runId={runId} notFound={notFound} />
  ) : (
    notFound
  )
