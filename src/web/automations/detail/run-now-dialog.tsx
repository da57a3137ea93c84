/*
 * Lets the user pick a meeting and starts a run of the automation for it. The inner list loads the
 * meetings and passes the choice up to the dialog, which reports the request, closes and then
 * waits for the answer. The answer replaces the reported start with the run, or with null after a
 * failure. Errors appear as toasts, because the dialog has been closed by then.
 */
import { useRef } from "react"
import { Button } from "#design-system/controls/button.tsx"
import {
  Dialog,
  DialogClose,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "#design-system/dialogs/dialog.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { EmptyState } from "#design-system/status/empty-state.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { FOCUS_RING_INSET } from "#design-system/styles/shared-classes.ts"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import type { AutomationId } from "#web/api/automations/automation-ids.ts"
import type { SubjectChoice } from "#web/api/automations/automation.ts"
import { useRunAutomationNow } from "../client/automation-mutations.ts"
import { useSubjectChoices } from "../client/use-subject-choices.ts"
import { formatLocalDayTime } from "../labels/day-time.ts"
import { formatRunSummary } from "../labels/run-labels.ts"
import { LoadErrorState, LoadingBlock, RefreshFailedNotice } from "../load-states.tsx"
import type { RunStart } from "./run-start.ts"

interface ChoicesProps {
  readonly automationId: AutomationId
  readonly onChoose: (choice: SubjectChoice) => void
}

const RunSubjectChoices = ({ automationId, onChoose }: ChoicesProps) => {
  const { choices, failed, isLoading, retry } = useSubjectChoices(automationId)
  if (isLoading) return <LoadingBlock label="Loading meetings" />
  // Only an empty list turns a failure into the full error state. With choices at hand, a failed
  // refresh falls through to the list and shows a notice above it. Empty without a failure means
  // that there is nothing to choose.
  if (choices.length === 0) {
    if (failed) return <LoadErrorState message="Couldn't load meetings" onRetry={retry} />
    return <EmptyState icon="ph:calendar-blank" title="No upcoming meetings" />
  }
  // oxlint-disable-next-line react/purity -- "Today" is as of this render, and each opening brings another
  const now = new Date()
  return (
    <div>
      {failed && <RefreshFailedNotice onRetry={retry} />}
      <ul className="-mx-3 flex max-h-80 flex-col gap-0.5 overflow-y-auto">
        {choices.map((choice) => {
          // Goes into the row and into the button's title, which keeps the whole label readable
          // where the row cuts it off.
          const time = formatLocalDayTime(choice.subjectAt, now)
          return (
            <li key={choice.reference}>
              <button
                type="button"
                title={`${choice.label} · ${time}`}
                className={cn(
                  "flex min-h-10 w-full items-center gap-2.5 rounded px-3 py-2 text-start type-label leading-5 transition-colors hover:bg-secondary-hover",
                  FOCUS_RING_INSET,
                )}
                onClick={() => onChoose(choice)}
              >
                <Icon icon="ph:calendar-blank" className="text-muted-foreground" />
                <span className="flex min-w-0 whitespace-pre max-sm:flex-col">
                  <span dir="auto" className="truncate">
                    {choice.label}
                  </span>
                  <span className="text-muted-foreground">
                    <span className="max-sm:hidden"> · </span>
                    {time}
                  </span>
                </span>
              </button>
            </li>
          )
        })}
      </ul>
    </div>
  )
}

interface Props {
  readonly automationId: AutomationId
  readonly automationName: string
  readonly open: boolean
  readonly onOpenChange: (open: boolean) => void
  /**
   * Called twice for each accepted choice: at once with the requested phase, then with the opened
   * run, or with null if the request failed.
   */
  readonly onRunStart: (start: RunStart | null) => void
}

export const RunNowDialog = ({ automationId, automationName, open, onOpenChange, onRunStart }: Props) => {
  const runNow = useRunAutomationNow()
  const { showToast } = useGlobalToast()
  // A ref and not state, because a second click can arrive before the next render and must see the
  // new value. Closing the dialog doesn't clear it, so reopening during a request still can't
  // start another run.
  const isUnderWay = useRef(false)
  const content = useRef<HTMLDivElement>(null)

  const choose = async ({ reference }: SubjectChoice) => {
    // The choices stay clickable while the dialog fades, which can outlast the request.
    if (isUnderWay.current || !open) return
    // Has to be set before the await: of two quick clicks, the second then finds it true and
    // returns.
    isUnderWay.current = true
    onRunStart({ phase: "requested" })
    onOpenChange(false)
    // A failure must arrive as a result with ok false, since the lines after this one release the
    // flag and replace the requested phase.
    const result = await runNow(automationId, reference)
    isUnderWay.current = false
    // Null lifts the block that the requested phase puts on Run now, leaving the summary to
    // decide. An opened run without an end keeps the block until the summary has caught up with
    // it.
    onRunStart(result.ok ? { phase: "opened", run: result.run } : null)
    if (!result.ok) showToast({ variant: "error", title: `Couldn't run ${automationName}` })
    else if (result.run.outcome === "failed") {
      // ok says only that the request brought back a run. That run can already have failed, which
      // needs a message of its own.
      showToast({ variant: "error", title: `Run failed: ${formatRunSummary(result.run.summary ?? "")}` })
    }
  }

  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent
        ref={content}
        showCloseButton={false}
        className="sm:max-w-120"
        onOpenAutoFocus={(event) => {
          // The meetings are still loading, so the first control would be "Cancel", which they then push out of sight.
          event.preventDefault()
          // Takes the place of the default focus prevented above. The content box stays where it
          // is when the list arrives, so focus doesn't move with it.
          content.current?.focus()
        }}
      >
        <DialogHeader className="text-start">
          <DialogTitle className="font-semibold">Run now</DialogTitle>
          <DialogDescription className="sr-only">Choose the meeting to run {automationName} for</DialogDescription>
        </DialogHeader>
        <RunSubjectChoices automationId={automationId} onChoose={(choice) => void choose(choice)} />
        <DialogFooter>
          <DialogClose>
            <Button variant="ghost">Cancel</Button>
          </DialogClose>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
