/*
 * Lays out one loaded automation: header, runs, details and the dialogs for running, editing and
 * deleting it. A single piece of state names the open dialog, so no two are open at once; the menu
 * sets it and the dialogs clear it. A run started in the dialog is reported up to this component
 * and goes down to the menu next to the summary, which can lag behind it.
 */
import { useNavigate } from "@tanstack/react-router"
import { useId, useState } from "react"
import { LiveAnnouncer } from "#design-system/status/live-announcer.tsx"
import type { AutomationSummary } from "#web/api/automations/automation.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { useMarkAutomationOpened } from "../client/use-mark-automation-opened.ts"
import { AutomationModal } from "../editor/automation-modal-on-demand.ts"
import { formLeftOpen } from "../editor/kept-form.ts"
import { runAnnouncement } from "../labels/run-labels.ts"
import { useAutomationLiveSync } from "../live/use-automation-live-sync.ts"
import { RefreshFailedNotice } from "../load-states.tsx"
import { AutomationRunsList } from "../runs/automation-runs-list.tsx"
import { useMarkOpenedOnRunEnd } from "../runs/use-mark-opened-on-run-end.ts"
import { AutomationActionsMenu } from "./automation-actions-menu.tsx"
import { AutomationDetails } from "./automation-details.tsx"
import { AutomationHeader } from "./automation-header.tsx"
import { DeleteAutomationDialog } from "./delete-automation-dialog.tsx"
import { RunNowDialog } from "./run-now-dialog.tsx"
import type { RunStart } from "./run-start.ts"

type DialogName = "run" | "edit" | "delete"

interface Props {
  readonly summary: AutomationSummary
  readonly isRefreshing: boolean
  readonly failed: boolean
  readonly retry: () => void
  /**
   * Called once the delete dialog is confirmed, with the summary as last rendered.
   */
  readonly onDelete: (summary: AutomationSummary) => void
}

export const AutomationDetailView = ({ summary, isRefreshing, failed, retry, onDelete }: Props) => {
  const { automation, lastRun } = summary
  const { id: automationId, name } = automation
  useAutomationLiveSync(automationId)
  useMarkOpenedOnRunEnd(automationId, useMarkAutomationOpened(automationId).markAgain)

  const navigate = useNavigate()
  const runsHeadingId = useId()
  // Null until a run is requested here, and null again if that request fails. Nothing resets it
  // when the id changes, so it relies on a new mount for another automation.
  const [runStart, setRunStart] = useState<RunStart | null>(null)
  // The initializer runs on mount only. If the form left open was editing this automation, the
  // edit dialog starts open; if it belonged to another one, the ids differ and no dialog does.
  const [openDialog, setOpenDialog] = useState((): DialogName | null => {
    const left = formLeftOpen()
    return left?.kind === "edit" && left.automation.id === automationId ? "edit" : null
  })
  // Turns the shared name into the props of one dialog. With openDialog at "edit", dialog("edit")
  // gives open true and dialog("run") gives open false.
  const dialog = (which: DialogName) => ({
    open: openDialog === which,
    onOpenChange: (open: boolean) => setOpenDialog(open ? which : null),
  })
  // navigate returns a promise, so a rejection is handed to logRejection instead of being left
  // unhandled.
  const openRun = (runId: string) =>
    logRejection(navigate({ to: "/automations/$automationId/runs/$runId", params: { automationId, runId } }))

  // oxlint-disable-next-line react/purity -- the state is as of this render, and each read of the summary brings another
  const now = new Date()
  // The announcer is rendered even without a last run, with an empty text, because screen readers
  // report a change inside an existing live region more reliably than a region that arrives with
  // its text. A failed refresh only adds a notice, and the older summary stays on show.
  return (
    <>
      <LiveAnnouncer text={lastRun ? runAnnouncement(lastRun, now) : ""} />
      <AutomationHeader
        summary={summary}
        isRefreshing={isRefreshing}
        refresh={retry}
        menuSlot={
          <AutomationActionsMenu
            summary={summary}
            runStart={runStart}
            onRunNow={() => setOpenDialog("run")}
            onEdit={() => setOpenDialog("edit")}
            onDelete={() => setOpenDialog("delete")}
          />
        }
      />
      {failed && <RefreshFailedNotice className="mt-2" onRetry={retry} />}
      <div className="mt-8 grid grid-cols-1 items-start gap-x-10 gap-y-8 @2xl:grid-cols-[minmax(0,1fr)_20rem]">
        <section aria-labelledby={runsHeadingId}>
          <h2 id={runsHeadingId} className="mb-1 border-b border-border-subtle pb-2 type-title">
            Runs
          </h2>
          <AutomationRunsList automationId={automationId} onOpen={openRun} />
        </section>
        <AutomationDetails summary={summary} />
      </div>
      <RunNowDialog {...dialog("run")} automationId={automationId} automationName={name} onRunStart={setRunStart} />
      <AutomationModal {...dialog("edit")} mode={{ kind: "edit", automation }} />
      <DeleteAutomationDialog {...dialog("delete")} name={name} onConfirm={() => onDelete(summary)} />
    </>
  )
}
